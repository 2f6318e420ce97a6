import { z } from 'zod'
import { id } from '@/server/platform/arguments'

/** What the shapes of a declaration's arguments allow, place by place. */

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

/** A pattern that holds from start to end, and repeats nothing without limit. */
const isShort = (pattern = '') => /^\^.*\$$/.test(pattern) && !/[*+]|,\}/.test(pattern.replace(/\\.|\[.*?\]/g, ''))

function isBounded(shape: Shape): boolean {
  if (shape.enum || 'const' in shape) return true
  const { type, maxLength, pattern, format, maxItems, items, maxProperties, additionalProperties } = shape
  // An instant is written anew before it is stored.
  if (type === 'string') return maxLength !== undefined || format === 'date-time' || isShort(pattern)
  if (type === 'array') return maxItems !== undefined || !items
  if (type !== 'object') return type !== undefined
  const hasFixedKeys = !additionalProperties || (isShape(shape.propertyNames) && !!shape.propertyNames.enum)
  return hasFixedKeys || maxProperties !== undefined
}

/** The places that take a text, a list or a map of any length, or anything at all. */
export const unbounded = (args: z.ZodType[]): string[] =>
  places(args).filter(({ shape }) => !isBounded(shape)).map(({ path }) => path.join('.'))

const idPattern = z.toJSONSchema(id).pattern

/** The arguments and their direct parts that take an id, and that none of the calls fills. */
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

/** Why the server would not even look at these arguments, if so. */
export function misfit(shapes: z.ZodType[], args: readonly unknown[]): string | undefined {
  const sent = JSON.parse(JSON.stringify(args)) as unknown[]
  const errors = shapes.flatMap((shape, index) => {
    const { error } = shape.safeParse(sent[index])
    return error ? [`argument ${index}: ${z.prettifyError(error)}`] : []
  })
  return args.length > shapes.length ? 'too many arguments' : errors[0]
}
