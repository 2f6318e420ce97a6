import { withComma } from '@/both/numbers'
import { isEmail, isHeight, isWeight, longestTag } from '@/both/rules'

/** Checks of the answers in a form. */

/** A condition for an answer that was given, and the message if it does not hold. */
export type Rule<Value> = readonly [holds: (value: Value) => boolean, mistake: string]

export type FieldType =
  | 'text' | 'email' | 'tel' | 'url' | 'password' | 'textarea' | 'number' | 'date' | 'time' | 'datetime-local'
  | 'select' | 'radios' | 'segments' | 'checkboxes' | 'checkbox' | 'switch' | 'tags'

export interface Constraints<Value> {
  type?: FieldType
  /** True if an answer is needed, or the message if it is missing. */
  required?: boolean | string
  /** The rules for an answer, if there is one. The first broken rule gives the message. */
  rules?: readonly Rule<NonNullable<Value>>[]
  /** Bounds of a number, a day ("YYYY-MM-DD") or a time ("HH:mm"). */
  min?: number | string
  max?: number | string
  /** True for a number without decimals. */
  integer?: boolean
}

export function mistakeOf<Value>(value: Value | undefined, constraints: Constraints<Value>): string | undefined {
  const { type = 'text', required, rules = [] } = constraints
  if (value === undefined || value === null || (type === 'password' ? value === '' : isBlank(value))) {
    return required === true ? (missing[type] ?? 'Rellena este campo') : required || undefined
  }
  const broken = rules.find(([holds]) => !holds(value))
    ?? rulesOfType(constraints).find(([holds]) => !holds(String(value)))
  return broken?.[1]
}

const isBlank = (value: unknown) =>
  value === false || (typeof value === 'string' && !value.trim()) || (Array.isArray(value) && !value.length)

const missing: Partial<Record<FieldType, string>> = {
  date: 'Indica una fecha',
  time: 'Indica una hora',
  select: 'Selecciona una opción',
  radios: 'Selecciona una opción',
  segments: 'Selecciona una opción',
  checkboxes: 'Selecciona al menos una opción',
  checkbox: 'Marca esta casilla para continuar',
  tags: 'Añade al menos una etiqueta',
}

/** Messages for typed text that has no value, such as half a date. */
export const unreadable: Partial<Record<FieldType, string>> = {
  'number': 'Escribe un número',
  'date': 'Esta fecha está incompleta o no existe',
  'time': 'Completa la hora',
  'datetime-local': 'Completa la fecha y la hora',
}

/** Browsers take a year typed as "85" for the year 85. */
const hasWholeYear: Rule<string> = [(day) => /^(19|[2-9]\d)\d\d-/.test(day), 'Escribe el año completo, con sus cuatro cifras']

/** Gets all tags as one text, with commas between them. No tag contains a comma. */
const areShortTags: Rule<string> = [
  (tags) => tags.split(',').every((tag) => tag.length <= longestTag),
  `Una etiqueta no puede tener más de ${longestTag} caracteres`,
]

export const birthdateRules: readonly Rule<string>[] = [
  hasWholeYear,
  [(day) => new Date(`${day}T00:00`) <= new Date(), 'Esta fecha aún no ha llegado'],
]

export const heightRules: readonly Rule<string>[] = [
  [isHeight, 'Escribe la altura en centímetros, por ejemplo 175'],
]
export const weightRules: readonly Rule<string>[] = [[isWeight, 'Escribe el peso en kilos, por ejemplo 80,6']]

function rulesOfType({ type, min, max, integer }: Omit<Constraints<unknown>, 'rules'>): Rule<string>[] {
  const bounds = (order: (bound: number | string) => number | string, below: string, above: string): Rule<string>[] => [
    [(text) => min === undefined || min === '' || order(text) >= order(min), `${below} ${spoken(min)}`],
    [(text) => max === undefined || max === '' || order(text) <= order(max), `${above} ${spoken(max)}`],
  ]
  switch (type) {
    case 'email':
      return [[isEmail, 'Escribe un email como nombre@ejemplo.com']]
    case 'number':
      return [
        [(text) => !integer || Number.isInteger(Number(text)), 'Escribe un número sin decimales'],
        ...bounds(Number, 'El mínimo es', 'El máximo es'),
      ]
    case 'date':
    case 'datetime-local':
      return [hasWholeYear, ...bounds(String, 'No puede ser anterior al', 'No puede ser posterior al')]
    case 'time':
      return bounds(String, 'No puede ser antes de las', 'No puede ser después de las')
    case 'tags':
      return [areShortTags]
    default:
      return []
  }
}

const spoken = (bound: number | string = '') =>
  withComma(bound).replace(/^(\d{4})-(\d\d)-(\d\d)T?/, '$3/$2/$1 ').trim()
