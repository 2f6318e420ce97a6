import { z } from 'zod'
import { longestEmail, longestTag } from '@/both/rules'

/** The types of arguments for methods and publications. Everything else that a page sends is refused. */

/**
 * Options that end the parsing at the first error, so that refusing never takes longer than the work itself. Without
 * `async`, zod would copy them to add it, which takes longer than the parsing.
 */
export const upToFirstIssue: z.core.ParseContextInternal<z.core.$ZodIssue> = { async: false, abortEarly: true }

/** An option of checks: if one fails, the parsing ends, which would otherwise go on. */
const abort = true

const storable = (value: string) => value.isWellFormed() && !value.includes('\0')

/** Ids are also used as keys of objects, where `__proto__` has a special meaning. */
export const id = z.string().regex(/^(?!__proto__$)[\w-]{1,64}$/, { abort })
export const text = (longest = 10_000) => z.string().max(longest, { abort }).refine(storable, { abort })
export const emailAddress = text(longestEmail)
export const flag = z.boolean()
export const count = z.number().int().nonnegative().max(1_000_000)
/** A calendar day. Browsers understand a typed year "90" as the year 90. */
export const day = z.iso.date().refine((value) => value >= '1900')
/** A moment. Years without four digits would be sorted wrongly, and a part cut out of such a text is not a date. */
export const instant = z.iso.datetime({ offset: true }).transform((value) => new Date(value).toISOString())
  .refine((value) => value >= '1900', { abort: true })

/** An argument that a page may leave out. */
export const optional = <T extends z.ZodType>(schema: T) => schema.nullish().transform((value) => value ?? undefined)

/**
 * The content with which an editor was opened. With it, a method sees what was saved since then. Pages have to pass it:
 * `null` means that the person has agreed to overwrite newer changes. Only pages of the previous version leave it out.
 */
export const lastSeen = <T extends z.ZodType>(schema: T) =>
  optional(schema) as unknown as z.ZodType<z.output<T> | undefined, z.input<T> | null>

/** Like `lastSeen`, for a record that is saved as a whole: the time of its last change, or empty if there was none. */
export const opened = lastSeen(text(30))

/** An object whose keys the page chooses. `most` limits its size. Lists have `.max` for that, as a test checks. */
export const map = <Key extends z.ZodString, Value extends z.ZodType>(key: Key, value: Value, most: number) =>
  z.record(key, value).refine((given) => Object.keys(given).length <= most).meta({ maxProperties: most })

export const tags = z.array(text(longestTag)).max(200)

/** The fields that all library items have. */
export const itemName = text(500)
export const description = text(20_000)
export const videoUrl = text(2000)

/** A schema for records of type `T`. It has to name all fields, so that a new one is not dropped here. */
export const shapeOf = <T extends object>() =>
  // Missing fields are checked by the parameter. If `Fields` itself did not fit, the compiler would know nothing of the
  // schema, and report every call that uses it.
  <Fields extends { [K in keyof T]?: z.ZodType<T[K]> }>(
    fields: Fields & { [K in keyof T]-?: z.ZodType<T[K]> },
  ) => z.object<Fields>(fields)

/**
 * The fields that a method uses of a record that pages send as a whole. Pages may not send fields that neither `Whole`
 * nor `shape` has, since these would be dropped silently.
 */
export const readFrom = <Whole extends object>() => <Shape extends z.ZodType<object, object>>(shape: Shape) =>
  shape as unknown as z.ZodType<z.output<Shape>, z.input<Shape> & Partial<Omit<Whole, keyof z.input<Shape>>>>
