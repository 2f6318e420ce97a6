import type { Instant } from './types'

export interface Evolution {
  /** Centimetres, as typed. */
  height: string
  /** The trainer's notes on the client's goal. */
  goalText: string
  /** The body weight always comes first. */
  metrics: ClientMetric[]
  /** Newest first, like the photos. */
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

/** A check or a photo set. */
export interface EvolutionEntry {
  /** Those of earlier versions have none, and are known by their date. */
  id?: string
  /** The day at midnight UTC, and some milliseconds by which the entries of one day keep their order. */
  date: Instant
}

/** Measurements in centimetres, as typed; the empty text for those left blank. */
export interface MeasurementCheck extends EvolutionEntry, Record<BodyMeasurement, string> {
  /** Values by the id of the client's metric. */
  metrics: Record<string, string>
}

/** `Images` ids of the views that were uploaded. */
export interface ProgressPhotoSet extends EvolutionEntry {
  front?: string
  side?: string
  back?: string
}
