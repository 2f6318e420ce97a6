import { folded } from './collation'
import { isFound, type Named, parseSearch, type Search, textOf } from './search'

/**
 * The conditions of a query: fields (dotted paths) with the value that they must have, or with one of the conditions
 * below. A selector is plain data, so that the server can translate it to SQL, and both sides can test a document.
 */
export type Selector<T> =
  & { [P in Path<T>]?: Exclude<At<T, P>, undefined | null> | Condition }
  & { anyOf?: Selector<T>[] }

type Scalar = string | number | boolean
/** An element to look for in a list. A list inside it matches every list with at least the same elements. */
type Element = Scalar | { [field: string]: Scalar | Element[] }
type Keys<T> = T extends Scalar | null | undefined | readonly unknown[]
  ? never
  : string extends keyof T ? never : keyof T & string
type Field<T, K extends string> = T extends unknown ? (K extends keyof T ? T[K] : undefined) : never

/** The dotted paths of a document's fields, three levels deep. */
export type Path<T, Depth extends 0[] = [0, 0, 0]> = Depth extends [0, ...infer Rest extends 0[]]
  ? { [K in Keys<T>]: K | `${K}.${Path<NonNullable<Field<T, K>>, Rest>}` }[Keys<T>]
  : never

type At<T, P extends string> = P extends `${infer K}.${infer Rest}` ? At<NonNullable<Field<T, K>>, Rest> : Field<T, P>

type Head<P extends string> = P extends `${infer K}.${string}` ? K : P
type Below<P extends string, K> = P extends `${K & string}.${infer Rest}` ? Rest : never

/** A document of which only these paths were read. */
export type Picked<T, P extends string> = {
  [K in keyof T as K extends Head<P> ? K : never]: K extends P ? T[K] : Picked<T[K], Below<P, K>>
}

export class Condition {
  constructor(
    readonly kind: 'oneOf' | 'not' | 'missing' | 'present' | 'containing' | 'all' | 'any' | 'range' | 'search',
    readonly operand?: unknown,
  ) {}
}

export const oneOf = (values: readonly Scalar[]) => new Condition('oneOf', [...values])
export const not = (value: Scalar) => new Condition('not', value)
export const missing = new Condition('missing')
export const present = new Condition('present')
/** Matches a list that has this value, or a record with at least these fields. */
export const containing = (element: Element) => new Condition('containing', element)
/** Matches a list that has all of the values. Without values it matches everything. */
const containingAll = (values: readonly Scalar[]) => new Condition('all', [...values])
export const containingAny = (values: readonly string[]) => new Condition('any', [...values])
/** Filters by tags. Without tags it matches everything. */
export const tagged = (tags: readonly string[], combination: 'and' | 'or') =>
  combination === 'or' && tags.length ? containingAny(tags) : containingAll(tags)

/** A range of numbers, or of instants and other texts by their character codes. It includes `start`, but not `end`. */
export interface Range {
  start?: string | number
  end?: string | number
}
export const from = (start: string | number) => new Condition('range', { start })
export const before = (end: string | number) => new Condition('range', { end })
export const between = <V extends string | number>(start: V, end: V) => new Condition('range', { start, end })

/** Matches what people find by a typed search (`search.ts`). An empty one matches everything. */
export const searching = (typed: string) => new Condition('search', parseSearch(typed))

export function valueAt(document: unknown, path: string): unknown {
  let value = document
  for (const key of path.split('.')) value = isRecord(value) ? value[key] : undefined
  return value ?? undefined
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

type Test = (document: unknown) => boolean

/** Returns a function that tests whether a document matches the selector. */
export function matcher<T>(selector: Selector<T>): (document: T) => boolean {
  const tests = clauses(selector).map(([path, wanted]): Test => {
    if (path === 'anyOf') {
      const alternatives = (wanted as Selector<T>[]).map((alternative) => matcher(alternative) as Test)
      return (document) => alternatives.some((matches) => matches(document))
    }
    const holds = test(wanted)
    const isByName = path === 'name' && wanted instanceof Condition && wanted.kind === 'search'
    return (document) => holds(isByName ? textOf(document as Named) : valueAt(document, path))
  })
  return (document) => tests.every((matches) => matches(document))
}

/** Returns the search by name in a selector, if there is one. */
export function searchOf(selector: { name?: unknown }): Search | undefined {
  const { name } = selector
  const search = name instanceof Condition && name.kind === 'search' ? (name.operand as Search) : undefined
  return search?.text ? search : undefined
}

export type Clause = [path: string, wanted: unknown]

/** Returns a selector's fields with their conditions. A missing value is a mistake, and never means "any value". */
export function clauses(selector: object): Clause[] {
  const all = Object.entries(selector) as Clause[]
  for (const [path, wanted] of all) {
    if (wanted === undefined || wanted === null) throw new Error(`No value for ${path} in a selector`)
  }
  return all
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
    case 'all':
      return (value) => (operand as unknown[]).every((element) => Array.isArray(value) && value.includes(element))
    case 'any':
      return (value) => Array.isArray(value) && (operand as unknown[]).some((element) => value.includes(element))
    case 'range':
      return (value) => isWithin(value, operand as Range)
    case 'search':
      return (value) =>
        !(operand as Search).text || (typeof value === 'string' && isFound(operand as Search, folded(value)))
  }
}

function isWithin(value: unknown, { start, end }: Range): boolean {
  if ((typeof value !== 'string' && typeof value !== 'number') || typeof value !== typeof (start ?? end)) return false
  return (start === undefined || value >= start) && (end === undefined || value < end)
}

function holds(element: unknown, wanted: unknown): boolean {
  if (Array.isArray(wanted)) {
    return Array.isArray(element) && wanted.every((each) => element.some((held) => holds(held, each)))
  }
  if (!isRecord(wanted)) return element === wanted
  return isRecord(element) && Object.entries(wanted).every(([key, value]) => holds(element[key], value))
}
