import { text } from '@/server/platform/arguments'

/** A number with a point, kept as text; the empty text for one that was left blank. */
export const figure = text(50).refine((value) => /^(-?\d+(\.\d+)?)?$/.test(value))
