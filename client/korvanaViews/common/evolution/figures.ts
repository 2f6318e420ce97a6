import type { Rule } from '../fields/rules'

/** Values are stored with a point, and read as they are typed: with a comma. */
export const written = (value: string | number | undefined) => String(value ?? '').replace('.', ',')

export const withUnit = (value: string | number | undefined, unit: string) =>
  value === undefined || value === '' ? '–' : `${written(value)} ${unit}`.trim()

export const inHundredths: Rule<string>[] = [[(value) => !/\.\d{3}|e-/.test(value), 'Escribe dos decimales como mucho']]
