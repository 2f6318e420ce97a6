import { z } from 'zod'
import { id } from '@/server/platform/arguments'

/** Analyses which arguments a declaration allows, place by place. */

type Shape = z.core.JSONSchema.JSONSchema

interface Place {
  /** "*" stands for any element of a list or a map. */
  path: string[]
  shape: Shape
}

const isShape = (part: unknown): part is Shape => typeof part === 'object' && part !== null

function within(shape: Shape, path: string[]): Place[] {
  const choices = shape.anyOf ?? shape.oneOf ?? shape.allOf
  if (choices) return choices.flatMap((choice) => within(choice, path))
  const elements = [shape.items, shape.additionalProperties, shape.propertyNames, shape.prefixItems].flat()
  const parts = [...Object.entries(shape.properties ?? {}), ...elements.map((part) => ['*', part] as const)]
  return [{ path, shape }, ...parts.flatMap(([key, part]) => (isShape(part) ? within(part, [...path, key]) : []))]
}

const places = (args: z.ZodType[]): Place[] =>
  args.flatMap((each, index) => within(z.toJSONSchema(each, { io: 'input', unrepresentable: 'any' }), [`${index}`]))

/** True for a pattern that matches the whole text, and repeats nothing without a limit. */
const isShort = (pattern = '') => /^\^.*\$$/.test(pattern) && !/[*+]|,\}/.test(pattern.replace(/\\.|\[.*?\]/g, ''))

function isBounded(shape: Shape): boolean {
  if (shape.enum || 'const' in shape) return true
  const { type, maxLength, pattern, format, maxItems, items, maxProperties, additionalProperties } = shape
  // A date needs no maximum length, since it is formatted again before it is stored.
  if (type === 'string') return maxLength !== undefined || format === 'date-time' || isShort(pattern)
  if (type === 'array') return maxItems !== undefined || !items
  if (type !== 'object') return type !== undefined
  const hasFixedKeys = !additionalProperties || (isShape(shape.propertyNames) && !!shape.propertyNames.enum)
  return hasFixedKeys || maxProperties !== undefined
}

/** Returns the places that accept a text, a list or a map of any length, or anything at all. */
export const unbounded = (args: z.ZodType[]): string[] =>
  places(args).filter(({ shape }) => !isBounded(shape)).map(({ path }) => path.join('.'))

const idPattern = z.toJSONSchema(id).pattern

/** Returns the arguments, and their direct parts, that accept an id, but get none in any of the calls. */
export function unfilledIds(args: z.ZodType[], calls: (readonly unknown[])[]): string[] {
  const holds = (value: unknown, [key, ...rest]: string[]): boolean => {
    if (key === undefined) return typeof value === 'string'
    const parts = Object.entries(typeof value === 'object' && value ? value : {})
    return parts.some(([name, part]) => [name, '*'].includes(key) && holds(part, rest))
  }
  return places(args)
    .filter(({ path, shape }) => shape.pattern === idPattern && path.length <= 2)
    .filter(({ path }) => !calls.some((call) => holds(call, path)))
    .map(({ path }) => path.join('.'))
}

/** Returns why the server would refuse these arguments before the call, or nothing if they are valid. */
export function misfit(shapes: z.ZodType[], args: readonly unknown[]): string | undefined {
  const sent = JSON.parse(JSON.stringify(args)) as unknown[]
  const errors = shapes.flatMap((shape, index) => {
    const { error } = shape.safeParse(sent[index])
    return error ? [`argument ${index}: ${z.prettifyError(error)}`] : []
  })
  return args.length > shapes.length ? 'too many arguments' : errors[0]
}
