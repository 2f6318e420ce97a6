import { girths } from '@/collections/evolution'
import { each } from '../each'

/** The id of the metric that every client has. */
export const bodyWeightId = 'nfdskjnfds83'

/** Metrics that one client may have. A check has room for a value of each. */
export const mostMetrics = 200

/** True for a number with a decimal point, as text, and for the empty text of a field that was left blank. */
export const isFigure = (value: string): boolean => /^(-?\d+(\.\d+)?)?$/.test(value)

export const eachGirth = <Value>(value: Value) => each(girths.map(({ id }) => id), () => value)
