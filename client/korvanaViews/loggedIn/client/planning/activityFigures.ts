import { withComma } from '@/both/numbers'
import type { FreeActivityPayload } from '@/collections/calEvents'

/** The figures of a free activity as its author reads them. What he left empty has no line, nor have seconds alone. */
export function activityFigures(payload: Partial<FreeActivityPayload>): { label: string; text: string }[] {
  const { effort, distance, calories, timeHour, timeMinute, timeSecond } = payload
  const told = (figure: string | undefined, unit: string) => (figure ? withComma(figure) + unit : '')
  const time = [told(timeHour, 'h'), told(timeMinute, 'min'), told(timeSecond, 'sec')].filter(Boolean).join(' ')
  return [
    { label: 'Esfuerzo: ', text: told(effort, '/10') },
    { label: 'Distancia: ', text: told(distance, ' Km') },
    { label: 'Calorias: ', text: told(calories, ' Cal') },
    { label: 'Tiempo: ', text: timeHour || timeMinute ? time : '' },
  ].filter(({ text }) => text)
}
