import { expect, it } from 'vitest'
import {
  estimateOf,
  measuresOf,
  whatIsMissing,
} from '@/client/korvanaViews/loggedIn/professional/nutrition/figures/estimate'

it.each([
  [{ sex: 'woman', height: 165, weight: 60, age: 30 }, 1322, [1455, 1686, 1785, 2017]],
  [{ sex: 'man', height: 180, weight: 80, age: 40 }, 1732, [2079, 2382, 2685, 2988]],
] as const)('The daily calories of %o are estimated for each level of activity', (measures, imb, byLevel) => {
  expect(estimateOf(measures, '0')).toEqual({ imb })
  expect(['1', '2', '3', '4'].map((level) => estimateOf(measures, level)?.tdee)).toEqual(byLevel)
})

const birthdate = '1990-01-01T00:00:00.000Z'
const personalData = { birthdate, gender: 'female' } as const
const evolution = { height: '165', metrics: [{ current: '60.5' }] }

it('Age, sex, height and weight are read from a client\'s record, with years of 365.25 days', () => {
  const thirty = Date.parse(birthdate) + 30 * 31_557_600_000
  expect(measuresOf({ personalData, evolution }, thirty)).toEqual({ age: 30, sex: 'woman', height: 165, weight: 60.5 })
  expect(measuresOf({ personalData, evolution }, thirty - 1).age).toBe(29)
})

it.each([
  ['No hay registro de pesos', { personalData, evolution: { ...evolution, metrics: [] } }],
  ['No hay registro de pesos', { personalData, evolution: { ...evolution, metrics: [{ current: '60,5' }] } }],
  ['Faltan datos: altura', { personalData, evolution: { ...evolution, height: '' } }],
  ['Faltan datos: altura', { personalData, evolution: { ...evolution, height: '1.65' } }],
  ['Faltan datos: fecha de nacimiento, género', { personalData: {}, evolution }],
])('Without the needed data there is no estimate, but the text "%s" (%#)', (text, client) => {
  expect(estimateOf(measuresOf(client), '2')).toBeUndefined()
  expect(whatIsMissing(measuresOf(client))).toBe(text)
})
