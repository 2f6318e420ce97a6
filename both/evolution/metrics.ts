import { girths } from '@/collections/evolution'
import { each } from '../each'

/** The metric that every client has. */
export const bodyWeightId = 'nfdskjnfds83'

/** Of one client. A check has room for a value of each. */
export const mostMetrics = 200

/** A number with a point, kept as text; the empty text for one that was left blank. */
export const isFigure = (value: string): boolean => /^(-?\d+(\.\d+)?)?$/.test(value)

/** A record with this value for each girth. */
export const eachGirth = <Value>(value: Value) => each(girths.map(({ id }) => id), () => value)
