import type { Instant } from './types'

export interface Evolution {
  /** Centimetres, as typed. */
  height: string
  /** The trainer's notes on the client's goal, which the client does not get. */
  goalText?: string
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
  /** The current value and the target, as typed. */
  current?: string
  goal?: string
  /** Begins with the starting value. */
  data?: { t: Instant; y: string }[]
  /** When the current value was measured. */
  updatedAt?: Instant
}

interface Girth {
  id: string
  side: 'trunk' | 'left' | 'right'
  /** The label of its field. */
  label: string
  /** The name where it stands alone, if that is not the label. */
  name?: string
  /** The heading of its row or column in a table, if that is not the label with the unit. */
  heading?: string
  /** The tape on the picture of a body: its middle and width in per cent of the picture, and its angle in degrees. */
  tape: readonly [left: number, top: number, width: number, turn?: number]
}

/** The tapes of the left limbs. For the right ones the picture is mirrored. */
const tapes = {
  biceps: [66, 38.6, 8, -25],
  forearm: [69.2, 45.2, 8, -10],
  thigh: [57.4, 65.1, 11, -4],
  calf: [58.5, 77.2, 10],
} as const

/** The girths of every check, from head to foot. Another one only needs a line here. */
export const girths = [
  { id: 'neck', side: 'trunk', label: 'Cuello', tape: [50, 24.5, 8] },
  { id: 'shoulders', side: 'trunk', label: 'Hombros', tape: [50, 31.3, 35] },
  { id: 'chest', side: 'trunk', label: 'Pecho', tape: [50, 35.7, 24] },
  { id: 'leftBiceps', side: 'left', label: 'Biceps izq.', name: 'Biceps izquierdo', tape: tapes.biceps },
  { id: 'rightBiceps', side: 'right', label: 'Biceps der.', name: 'Biceps derecho', tape: tapes.biceps },
  { id: 'leftForearm', side: 'left', label: 'Antebrazo izq.', name: 'Antebrazo izquierdo', tape: tapes.forearm },
  { id: 'rightForearm', side: 'right', label: 'Antebrazo der.', name: 'Antebrazo derecho', tape: tapes.forearm },
  { id: 'waist', side: 'trunk', label: 'Cintura', tape: [50, 42.3, 20] },
  { id: 'hips', side: 'trunk', label: 'Cadera', tape: [50, 50.5, 27] },
  { id: 'leftThigh', side: 'left', label: 'Muslo izq.', name: 'Muslo izquierdo', tape: tapes.thigh },
  { id: 'rightThigh', side: 'right', label: 'Muslo der.', name: 'Muslo derecho', tape: tapes.thigh },
  { id: 'leftCalf', side: 'left', label: 'Gemelo izq.', name: 'Gemelo izquierdo', tape: tapes.calf },
  {
    id: 'rightCalf', side: 'right', label: 'Gemelo der.', name: 'Gemelo derecho', heading: 'Gemelo der.(cm)',
    tape: tapes.calf,
  },
] as const satisfies readonly Girth[]

export type BodyMeasurement = (typeof girths)[number]['id']

/** A check or a photo set. */
export interface EvolutionEntry {
  /** Missing in entries of earlier versions, which are identified by their date. */
  id?: string
  /** Midnight UTC of the day, and some milliseconds that keep the entries of one day in order. */
  date: Instant
}

/** The measurements in centimetres, as typed. Those left blank are empty texts. */
export interface MeasurementCheck extends EvolutionEntry, Record<BodyMeasurement, string> {
  /** The values by the id of the client's metric. */
  metrics: Record<string, string>
}

/** `Images` ids of the views that were uploaded. */
export interface ProgressPhotoSet extends EvolutionEntry {
  front?: string
  side?: string
  back?: string
}
