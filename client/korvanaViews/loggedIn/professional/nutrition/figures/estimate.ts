import { sexes } from '@/both/clients/sexes'
import { isHeight } from '@/both/rules'
import type { Client } from '@/collections/clients'

/** Estimates a client's daily energy expenditure by the Mifflin-St Jeor equation. Missing data is never guessed. */

type Sex = 'woman' | 'man'

export interface Measures {
  age?: number
  sex?: Sex
  /** Centimetres. */
  height?: number
  /** Kilograms. */
  weight?: number
}

export const activityLevels = [
  { value: '1', name: 'Sendentario', meaning: 'poco o nada de ejercicio', woman: 1.1, man: 1.2 },
  { value: '2', name: 'Ligeramente activo', meaning: 'ejercicio ligero 1-3 días/semana', woman: 1.275, man: 1.375 },
  { value: '3', name: 'Moderadamente activo', meaning: 'ejercicio moderado 3-5 días/semana', woman: 1.35, man: 1.55 },
  { value: '4', name: 'Muy activo', meaning: 'ejercicio intenso 6-7 días/semana', woman: 1.525, man: 1.725 },
]

const year = 31_557_600_000

/** Returns the height, or undefined if it is implausible. In metres, it would give a wrong result that looks right. */
const heightIn = (typed = '') => (isHeight(typed) ? Number(typed) : undefined)
const weightIn = (typed?: number | string) => (Number(typed) >= 1 ? Number(typed) : undefined)

interface Measured {
  personalData: Partial<Pick<Client['personalData'], 'birthdate' | 'gender'>>
  evolution?: { height?: string; metrics?: readonly { current?: number | string }[] }
}

export function measuresOf({ personalData, evolution }: Measured, now = Date.now()): Measures {
  const { birthdate = '', gender } = personalData
  const lived = now - Date.parse(birthdate)
  return {
    age: lived >= 0 ? Math.trunc(lived / year) : undefined,
    sex: gender && sexes[gender],
    height: heightIn(evolution?.height),
    weight: weightIn(evolution?.metrics?.[0]?.current),
  }
}

/** Returns the basal metabolic rate and, for an activity level, the daily expenditure, in whole kilocalories. */
export function estimateOf({ age, sex, height, weight }: Measures, level: string) {
  if (age === undefined || !sex || !height || !weight) return undefined
  const raw = height * 6.25 + weight * 9.99 - age * 4.92 + (sex === 'woman' ? -161 : 5)
  const imb = Math.round(raw)
  const factor = activityLevels.find(({ value }) => value === level)?.[sex]
  return { imb, tdee: factor && (sex === 'woman' ? Math.ceil(imb * factor) : Math.round(raw * factor)) }
}

const lacks = [['age', 'fecha de nacimiento'], ['sex', 'género'], ['height', 'altura']] as const

/** Returns the reason why there is no estimate. */
export function whatIsMissing(measures: Measures): string {
  if (!measures.weight) return 'No hay registro de pesos'
  return `Faltan datos: ${lacks.filter(([datum]) => measures[datum] === undefined).map(([, name]) => name).join(', ')}`
}
