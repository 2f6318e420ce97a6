import { expect, it } from 'vitest'
import { withCurrentValue } from '@/both/evolution/ends'
import { contrast } from '@/both/readable'
import { brandColours } from '@/client/korvanaViews/common/evolution/colours'
import { blankMeasurements } from '@/client/korvanaViews/common/evolution/measurements'
import { endsOf, pointsOf, seriesOf } from '@/client/korvanaViews/common/evolution/series'

const check = (day: string, waist: string, metrics: Record<string, string>) =>
  ({ ...blankMeasurements, waist, metrics, date: `2021-03-${day}T00:00:00.412Z` })
const checks = [check('30', '', { fat: '0' }), check('03', '71.5', { fat: '' }), check('01', '73', {})]

const all = seriesOf([{ id: 'fat', name: 'Grasa', unit: '%', current: '0' }])
const [fat, waist] = [all[0]!, all.find(({ id }) => id === 'waist')!]
const march = (day: number) => new Date(2021, 2, day).getTime()

it('The chart draws each value on its day, including zeros, and skips blank ones', () => {
  expect(pointsOf(waist, checks)).toEqual([{ x: march(1), y: 73 }, { x: march(3), y: 71.5 }])
  expect(pointsOf(fat, checks)).toEqual([{ x: march(30), y: 0 }])
})

it('The first and the current value of a measurement come from the checks that contain it', () => {
  expect(endsOf(waist, checks)).toEqual({ first: '73', current: '71.5' })
  const older = { ...check('01', '', { fat: '2' }), date: '2021-02-01T00:00:00.412Z' }
  expect(endsOf(fat, [...checks, older])).toEqual({ first: '2', current: '0' })
})

it('A check with a future date counts once its day has come', () => {
  const metric = { id: 'fat', name: 'Grasa', unit: '%', current: '20' }
  const dated = [check('30', '', { fat: '18' }), check('29', '', { fat: '20' })]
  const evolution = { height: '', goalText: '', metrics: [metric], checks: dated }
  const valueAt = (time: string) => withCurrentValue(metric, evolution, 'Europe/Madrid', `2021-03-${time}:00.000Z`)
  expect(valueAt('29T12:00')).toMatchObject({ current: '20', updatedAt: dated[1]!.date })
  expect(valueAt('30T06:00')).toMatchObject({ current: '18', updatedAt: dated[0]!.date })
})

it.each([
  ['#abc', 'rgba(170,187,204,0.3)'],
  ['#1E90FF', 'rgba(30,144,255,0.3)'],
  ['#00000', 'rgba(11,92,70,0.3)'],
  [undefined, 'rgba(11,92,70,0.3)'],
])('A chart in the studio\'s colour %s is filled with %s', (brand, fill) => expect(brandColours(brand).fill).toBe(fill))

it('The line of the chart has the studio\'s colour, or a darker one if that is too pale to be seen', () => {
  expect(brandColours('#1E90FF').line).toBe('#1E90FF')
  const pale = ['#ffffff', '#FFEA13', '#abc']
  expect(pale.filter((brand) => contrast(brandColours(brand).line, '#ffffff') < 3)).toEqual([])
})
