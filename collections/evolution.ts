import type { Instant } from './types'

export interface Evolution {
  /** Centimetres, as typed. */
  height: string
  /** The trainer's notes on the client's goal. */
  goalText: string
  /** The body weight always comes first. */
  metrics: ClientMetric[]
  /** Newest first, like the photos; the date of an entry is its key. */
  checks?: MeasurementCheck[]
  photos?: ProgressPhotoSet[]
}

/** A metric that a trainer offers to every new client. */
export interface CustomMetric {
  id: string
  name: string
  unit: string
  date: Instant
}

export interface ClientMetric {
  id: string
  name: string
  unit: string
  /** The value saved last and the target, as typed. */
  current?: string
  goal?: string
  /** Begins with the starting value. */
  data?: { t: Instant; y: string }[]
  updatedAt?: Instant
}

export type BodyMeasurement =
  | 'chest'
  | 'neck'
  | 'shoulders'
  | 'leftBiceps'
  | 'rightBiceps'
  | 'leftForearm'
  | 'rightForearm'
  | 'waist'
  | 'hips'
  | 'leftThigh'
  | 'rightThigh'
  | 'leftCalf'
  | 'rightCalf'

/** Measurements in centimetres, as typed; the empty text for those left blank. */
export interface MeasurementCheck extends Record<BodyMeasurement, string> {
  /** Values by the id of the client's metric. */
  metrics: Record<string, string>
  date: Instant
}

/** `Images` ids of the views that were uploaded. */
export interface ProgressPhotoSet {
  front?: string
  side?: string
  back?: string
  date: Instant
}
