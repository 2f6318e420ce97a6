import { withComma } from '@/both/numbers'
import type { FreeActivityPayload } from '@/collections/calEvents'

const told = (figure: string | undefined, unit: string) => (figure ? withComma(figure) + unit : '')

/** Returns the figures of a free activity. Empty ones are left out, and so is a duration of seconds alone. */
export function activityFigures(
  { effort, distance, calories, timeHour, timeMinute, timeSecond }: Partial<FreeActivityPayload>,
  beforeUnits: '' | ' ' = '',
): { label: string; value: string }[] {
  const time = [[timeHour, 'h'], [timeMinute, 'min'], [timeSecond, 'sec']] as const
  const duration = time.map(([figure, unit]) => told(figure, beforeUnits + unit)).filter(Boolean).join(' ')
  return [
    { label: 'Esfuerzo', value: told(effort, '/10') },
    { label: 'Distancia', value: told(distance, ' Km') },
    { label: 'Calorias', value: told(calories, ' Cal') },
    { label: 'Tiempo', value: timeHour || timeMinute ? duration : '' },
  ].filter(({ value }) => value)
}
