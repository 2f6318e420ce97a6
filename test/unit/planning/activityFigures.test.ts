import { expect, it } from 'vitest'
import { activityFigures } from '@/client/korvanaViews/common/results/activityFigures'

it.each([
  [{ effort: '7', distance: '5.2', calories: '300' }, ['Esfuerzo: 7/10', 'Distancia: 5,2 Km', 'Calorias: 300 Cal']],
  [{ timeHour: '1', timeMinute: '', timeSecond: '20' }, ['Tiempo: 1h 20sec']],
  [{ timeSecond: '20', distance: '' }, []],
])('An activity with %j is shown as %j', (payload, lines) => {
  expect(activityFigures(payload).map(({ label, value }) => `${label}: ${value}`)).toEqual(lines)
})
