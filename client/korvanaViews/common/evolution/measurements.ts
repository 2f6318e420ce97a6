import type { BodyMeasurement } from '@/collections/evolution'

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

const rows: [id: BodyMeasurement, side: Measurement['side'], label: string, name?: string, heading?: string][] = [
  ['neck', 'trunk', 'Cuello'],
  ['shoulders', 'trunk', 'Hombros'],
  ['chest', 'trunk', 'Pecho'],
  ['leftBiceps', 'left', 'Biceps izq.', 'Biceps izquierdo'],
  ['rightBiceps', 'right', 'Biceps der.', 'Biceps derecho'],
  ['leftForearm', 'left', 'Antebrazo izq.', 'Antebrazo izquierdo'],
  ['rightForearm', 'right', 'Antebrazo der.', 'Antebrazo derecho'],
  ['waist', 'trunk', 'Cintura'],
  ['hips', 'trunk', 'Cadera'],
  ['leftThigh', 'left', 'Muslo izq.', 'Muslo izquierdo'],
  ['rightThigh', 'right', 'Muslo der.', 'Muslo derecho'],
  ['leftCalf', 'left', 'Gemelo izq.', 'Gemelo izquierdo'],
  ['rightCalf', 'right', 'Gemelo der.', 'Gemelo derecho', 'Gemelo der.(cm)'],
]

/** The girths that every check has, in centimetres and from head to foot. */
export const measurements: Measurement[] = rows.map(([id, side, label, name = label, heading = `${label} (cm)`]) =>
  ({ id, side, label, name, heading }))

export const blankMeasurements: Record<BodyMeasurement, string> = {
  chest: '', neck: '', shoulders: '', leftBiceps: '', rightBiceps: '', leftForearm: '', rightForearm: '', waist: '',
  hips: '', leftThigh: '', rightThigh: '', leftCalf: '', rightCalf: '',
}
