import type { Document } from '@/collections/types'

/**
 * What documents are asked for by: fields (dotted paths) with the value they must hold, or with one of the conditions
 * below. A selector is plain data, so that the server can translate it to SQL and both sides can test a document.
 */
export type Selector<T> =
  & { [P in Path<T>]?: Exclude<At<T, P>, undefined | null> | Condition }
  & { anyOf?: Selector<T>[] }

type Scalar = string | number | boolean
type Keys<T> = T extends Scalar | null | undefined | readonly unknown[]
  ? never
  : string extends keyof T ? never : keyof T & string
type Field<T, K extends string> = T extends unknown ? (K extends keyof T ? T[K] : undefined) : never

/** The dotted paths of a document's fields, three levels deep. */
export type Path<T, Depth extends 0[] = [0, 0, 0]> = Depth extends [0, ...infer Rest extends 0[]]
  ? { [K in Keys<T>]: K | `${K}.${Path<NonNullable<Field<T, K>>, Rest>}` }[Keys<T>]
  : never

type At<T, P extends string> = P extends `${infer K}.${infer Rest}` ? At<NonNullable<Field<T, K>>, Rest> : Field<T, P>

export class Condition {
  constructor(
    readonly kind: 'oneOf' | 'not' | 'missing' | 'present' | 'containing' | 'from' | 'before',
    readonly operand?: unknown,
  ) {}
}

export const oneOf = (values: readonly Scalar[]) => new Condition('oneOf', [...values])
export const not = (value: Scalar) => new Condition('not', value)
export const missing = new Condition('missing')
export const present = new Condition('present')
/** The list in this field holds the value, or a record with at least these fields. */
export const containing = (element: Scalar | Record<string, Scalar>) => new Condition('containing', element)
/** Texts and instants only, compared by character codes. */
export const from = (start: string) => new Condition('from', start)
export const before = (end: string) => new Condition('before', end)

export function valueAt(document: unknown, path: string): unknown {
  let value = document
  for (const key of path.split('.')) value = isRecord(value) ? value[key] : undefined
  return value ?? undefined
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

type Test = (document: unknown) => boolean

/** The test that says whether a document is one of those that the selector asks for. */
export function matcher<T extends Document>(selector: Selector<T>): (document: T) => boolean {
  const tests = clauses(selector).map(([path, wanted]): Test => {
    if (path === 'anyOf') {
      const alternatives = (wanted as Selector<T>[]).map((alternative) => matcher(alternative) as Test)
      return (document) => alternatives.some((matches) => matches(document))
    }
    const holds = test(wanted)
    return (document) => holds(valueAt(document, path))
  })
  return (document) => tests.every((matches) => matches(document))
}

/** The fields of a selector with what they must hold; a field given without a value is a mistake, never "any value". */
export function clauses(selector: object): [path: string, wanted: unknown][] {
  for (const [path, wanted] of Object.entries(selector)) {
    if (wanted === undefined || wanted === null) throw new Error(`No value for ${path} in a selector`)
  }
  return Object.entries(selector)
}

function test(wanted: unknown): (value: unknown) => boolean {
  if (!(wanted instanceof Condition)) return (value) => value === wanted
  const { kind, operand } = wanted
  switch (kind) {
    case 'oneOf':
      return (value) => (operand as unknown[]).includes(value)
    case 'not':
      return (value) => value !== operand
    case 'missing':
      return (value) => value === undefined
    case 'present':
      return (value) => value !== undefined
    case 'containing':
      return (value) => Array.isArray(value) && value.some((element) => holds(element, operand))
    case 'from':
      return (value) => typeof value === 'string' && value >= (operand as string)
    case 'before':
      return (value) => typeof value === 'string' && value < (operand as string)
  }
}

function holds(element: unknown, wanted: unknown): boolean {
  if (!isRecord(wanted)) return element === wanted
  return isRecord(element) && Object.entries(wanted).every(([key, value]) => element[key] === value)
}
