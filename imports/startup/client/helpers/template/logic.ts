/** Comparisons and sums for templates, where stored values may be numbers, or texts that contain them. */

// Loose on purpose: "7" equals 7, and null equals a missing value.
export const equals = (a: unknown, b: unknown) => a == b

export const notEqual = (a: unknown, b: unknown) => a !== b

export const or = <A, B>(a: A, b: B) => a || b

export function sum(a: number, b: number): number
export function sum(a: number | string, b: number | string): number | string
export function sum(a: number | string, b: number | string) {
  return typeof a === 'number' && typeof b === 'number' ? a + b : `${a}${b}`
}

export const subtraction = (a: number, b: number) => a - b

export const percentage = (a: number, b: number) => a / b * 100

export const countArrayElements = (list: unknown) => Array.isArray(list) ? list.length : undefined
