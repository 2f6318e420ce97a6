import { eachGirth } from '@/both/evolution/metrics'
import { type BodyMeasurement, girths } from '@/collections/evolution'

export type Side = 'left' | 'right'

interface Measurement {
  id: BodyMeasurement
  side: Side | 'trunk'
  /** The label of its field. */
  label: string
  name: string
  /** The heading of its row or column in a table. */
  heading: string
}

/** The girths of every check, in centimetres, from head to foot. */
export const measurements = girths.map((girth): Measurement =>
  ({ name: girth.label, heading: `${girth.label} (cm)`, ...girth }))

export const blankMeasurements = eachGirth('')
