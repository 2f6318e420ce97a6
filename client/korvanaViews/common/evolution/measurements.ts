import { eachGirth } from '@/both/evolution/metrics'
import { type BodyMeasurement, girths } from '@/collections/evolution'

export type Side = 'left' | 'right'

interface Measurement {
  id: BodyMeasurement
  side: Side | 'trunk'
  /** Of its field. */
  label: string
  name: string
  /** Of its row or column in a table. */
  heading: string
}

/** The girths that every check has, in centimetres and from head to foot. */
export const measurements = girths.map((girth): Measurement =>
  ({ name: girth.label, heading: `${girth.label} (cm)`, ...girth }))

export const blankMeasurements = eachGirth('')
