import type { CardioActivity, CardioGoal } from '@/collections/calEvents'

export const cardioActivities: readonly { value: CardioActivity; label: string }[] = [
  { value: 'Running', label: 'Correr' },
  { value: 'Walking', label: 'Caminar' },
  { value: 'Cycling', label: 'Ciclismo' },
  { value: 'Elliptical', label: 'Elíptica' },
  { value: 'Rower', label: 'Remo' },
  { value: 'Swimming', label: 'Nadar' },
  { value: 'Stairclimber', label: 'Subir escaleras' },
  { value: 'Series', label: 'Series' },
  { value: 'General', label: 'Otro' },
]

/** The values of `CardioFields`. */
export interface CardioDraft extends CardioGoal {
  /** The name of an activity that is not in the list. */
  otherName: string
}

export const newCardio = (): CardioDraft => ({ activity: 'Running', otherName: '', cardioText: '' })

export function cardioTaskOf({ activity, otherName, cardioText }: CardioDraft): CardioGoal & { title: string } {
  const listed = cardioActivities.find(({ value }) => value === activity && value !== 'General')
  return { activity, cardioText, title: listed?.label ?? otherName.trim() }
}
