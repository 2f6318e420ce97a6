import { ownTimeZone } from '@/both/agenda/times'
import { firstAndCurrent, withCurrentValue } from '@/both/evolution/ends'
import type { ClientMetric, Evolution, MeasurementCheck } from '@/collections/evolution'
import { type Instant, now } from '@/collections/types'
import { localDay } from './entryDay'
import { measurements } from './measurements'

/** A value that is followed from check to check: one of the client's metrics, or a body measurement. */
export interface Series {
  id: string
  name: string
  unit: string
  /** The heading of its row or column in a table. */
  heading: string
  /** Missing for a body measurement, which has no goal. */
  metric?: ClientMetric
  valueIn(check: MeasurementCheck): string | undefined
}

export interface Point {
  /** The device's midnight of the check's day. */
  x: number
  y: number
}

export const titleOf = ({ name, unit }: { name: string; unit: string }) => (unit ? `${name} (${unit})` : name)

/** Returns a client's metrics with their current values. */
export const metricsOf = (evolution: Evolution): ClientMetric[] =>
  evolution.metrics.map((metric) => withCurrentValue(metric, evolution, ownTimeZone(), now()))

/** Returns the series of the metrics, then those of the body measurements. */
export const seriesOf = (metrics: ClientMetric[]): Series[] => [
  ...metrics.map((metric): Series => {
    const { id, name, unit } = metric
    return { id, name, unit, heading: titleOf(metric), metric, valueIn: (check) => check.metrics?.[id] }
  }),
  ...measurements.map(({ id, name, heading }): Series =>
    ({ id, name, unit: 'cm', heading, valueIn: (check) => check[id] })),
]

/** Returns the points of a chart, the oldest first. A check without a value is skipped, not drawn as zero. */
export const pointsOf = (series: Series, checks: MeasurementCheck[]): Point[] =>
  checks
    .map((check) => pointOf(check.date, series.valueIn(check)))
    .filter(({ y }) => Number.isFinite(y))
    .toReversed()

const pointOf = (date: Instant, value = ''): Point =>
  ({ x: localDay(date).getTime(), y: parseFloat(value.replace(',', '.')) })

/** Returns the first and the current value of a series. A metric has the current one already. */
export function endsOf({ metric, valueIn }: Series, checks: MeasurementCheck[]): { first?: string; current?: string } {
  const values = checks.map((check) => ({ t: check.date, y: valueIn(check) }))
  const { first, current } = firstAndCurrent(values, metric?.data?.[0], ownTimeZone(), now())
  return { first: first?.y ?? metric?.current, current: metric ? metric.current : current?.y }
}

/** True if there are enough checks for a line. */
export const hasChart = (checks: MeasurementCheck[]) => checks.length >= 2
