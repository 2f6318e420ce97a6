import { bodyWeightId, isFigure } from '@/both/evolution/metrics'
import { type Rule, weightRules } from '../fields/rules'

export const withUnit = (value: string | number | undefined, unit: string) =>
  value === undefined || value === '' ? '–' : `${value} ${unit}`.trim()

/** Refuses very large and very small numbers, which a number field returns with an exponent. */
export const storable: Rule<string>[] = [[isFigure, 'Escribe un número con menos cifras']]

/** Returns the limits of a metric. Only weight has any, since only trainers know those of their own metrics. */
export const boundsOf = (metricId: string) => (metricId === bodyWeightId ? weightRules : [])
export const girthRules: readonly Rule<string>[] = [
  [(typed) => Number(typed) >= 5 && Number(typed) <= 300, 'Escribe la medida en centímetros, por ejemplo 80'],
]

export const inHundredths: Rule<string>[] = [
  ...storable,
  [(value) => !/\.\d{3}/.test(value), 'Escribe dos decimales como mucho'],
]
