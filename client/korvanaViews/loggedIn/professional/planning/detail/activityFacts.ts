import { withComma } from '@/both/numbers'
import type { FreeActivityPayload } from '@/collections/calEvents'

const withUnit = (value: string | undefined, unit: string) => (value ? `${withComma(value)} ${unit}` : '')

/** The figures that a client gave of a free activity. Seconds alone are no time. */
export function activityFacts({ distance, calories, timeHour, timeMinute, timeSecond }: Partial<FreeActivityPayload>) {
  const time = [withUnit(timeHour, 'h'), withUnit(timeMinute, 'min'), withUnit(timeSecond, 'sec')]
  return [
    { label: 'Distancia', value: withUnit(distance, 'Km') },
    { label: 'Calorias', value: withUnit(calories, 'Cal') },
    { label: 'Tiempo', value: timeHour || timeMinute ? time.filter(Boolean).join(' ') : '' },
  ].filter(({ value }) => value)
}
