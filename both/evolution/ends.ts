import { dayIn } from '@/both/agenda/times'
import type { ClientMetric, Evolution } from '@/collections/evolution'
import type { Instant } from '@/collections/types'

interface Value {
  t: Instant
  y?: string
}

/**
 * Returns the first and the current value of a series. `checked` has the values of its checks, the newest first. A
 * value that is dated before the `start`, or in the future, is never the current one.
 */
export function firstAndCurrent(
  checked: Value[], start: Value | undefined, timeZone = 'Europe/Madrid', at: Instant,
) {
  const began = start?.y ? start : undefined
  const today = dayIn(timeZone, at)
  const firstDay = began ? dayIn(timeZone, began.t) : ''
  // A check is dated at midnight UTC of the day that was chosen for it.
  const known = checked.filter(({ t, y }) => y && t.slice(0, 10) <= today)
  return {
    first: began ?? known.at(-1),
    current: known.find(({ t }) => t.slice(0, 10) >= firstDay) ?? began,
  }
}

/** Returns the current value of a metric, by the client's checks. */
export function currentOf(
  { id, data }: ClientMetric, { checks = [] }: Evolution, timeZone: string | undefined, at: Instant,
) {
  const values = checks.map(({ date, metrics }) => ({ t: date, y: metrics?.[id] }))
  return firstAndCurrent(values, data?.[0], timeZone, at).current
}

/** Returns the metric with its current value at this moment. A check dated ahead counts once its day has come. */
export function withCurrentValue(
  metric: ClientMetric, evolution: Evolution, timeZone: string | undefined, at: Instant,
): ClientMetric {
  const last = currentOf(metric, evolution, timeZone, at)
  return !last || last === metric.data?.[0] ? metric : { ...metric, current: last.y, updatedAt: last.t }
}
