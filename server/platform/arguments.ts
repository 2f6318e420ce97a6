import { z } from 'zod'
import { longestEmail, longestTag } from '@/both/rules'

/** The kinds of arguments that methods and publications take; whatever else a page sends is refused. */

/**
 * How they are read: up to the first thing that is wrong, so that refusing never takes longer than the work itself.
 * `async` is what zod would add to a copy, which takes longer than all the reading.
 */
export const upToFirstIssue: z.core.ParseContextInternal<z.core.$ZodIssue> = { async: false, abortEarly: true }

/** A check without it lets the reading go on. */
const abort = true

const storable = (value: string) => value.isWellFormed() && !value.includes('\0')

/** Ids are also keys of records, where one name means something else. */
export const id = z.string().regex(/^(?!__proto__$)[\w-]{1,64}$/, { abort })
export const text = (longest = 10_000) => z.string().max(longest, { abort }).refine(storable, { abort })
export const emailAddress = text(longestEmail)
export const flag = z.boolean()
export const count = z.number().int().nonnegative().max(1_000_000)
/** A day of the calendar. Browsers take a year typed as "90" for the year 90. */
export const day = z.iso.date().refine((value) => value >= '1900')
/** Years of other than four digits sort elsewhere, and what is cut out of their texts is no date. */
export const instant = z.iso.datetime({ offset: true }).transform((value) => new Date(value).toISOString())
  .refine((value) => value >= '1900', { abort: true })

/** An argument that a page may leave out. */
export const optional = <T extends z.ZodType>(schema: T) => schema.nullish().transform((value) => value ?? undefined)

/**
 * What an editor was filled with, by which a method sees what has been saved there since. No page can forget it: `null`
 * says that whoever writes was asked, and replaces that. Only pages of the version before leave it out.
 */
export const lastSeen = <T extends z.ZodType>(schema: T) =>
  optional(schema) as unknown as z.ZodType<z.output<T> | undefined, z.input<T> | null>

/** The same of a record that is saved whole: when it had been changed; empty if never. */
export const opened = lastSeen(text(30))

/** Values by keys that the page chooses. A list has its bound by `.max`; a test finds those that lack one. */
export const map = <Key extends z.ZodString, Value extends z.ZodType>(key: Key, value: Value, most: number) =>
  z.record(key, value).refine((given) => Object.keys(given).length <= most).meta({ maxProperties: most })

export const tags = z.array(text(longestTag)).max(200)

/** What the items of every library have. */
export const itemName = text(500)
export const description = text(20_000)
export const videoUrl = text(2000)

/** The shape of a record of the type `T`. It names every field, so that a new one cannot get lost on its way here. */
export const shapeOf = <T extends object>() =>
  <Fields extends { [K in keyof T]-?: z.ZodType<T[K]> }>(fields: Fields) => z.object(fields)

/**
 * What a method reads of a record that pages send whole. Pages may send no field that is named neither here nor there:
 * it would get lost in silence.
 */
export const readFrom = <Whole extends object>() => <Shape extends z.ZodType<object, object>>(shape: Shape) =>
  shape as unknown as z.ZodType<z.output<Shape>, z.input<Shape> & Partial<Omit<Whole, keyof z.input<Shape>>>>
