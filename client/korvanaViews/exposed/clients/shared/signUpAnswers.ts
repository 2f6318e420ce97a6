import { isEmail, isPassword, passwordRule } from '@/both/rules'
import type { FormStep } from '@/client/korvanaViews/common/fields/formStep'
import { birthdateRules, heightRules, type Rule, weightRules } from '@/client/korvanaViews/common/fields/rules'
import { checkoutState } from './state'

/** A new client's answers at the sign-up, as typed or chosen. They are passed on to the account or to the payment. */
export interface SignUpAnswers extends Record<HealthField, 'si' | 'no'> {
  name: string
  surname: string
  email: string
  password: string
  gender?: 'male' | 'female'
  /** The goal, in words. */
  target?: string
  /** "YYYY-MM-DD" */
  birthdate: string
  /** Kilograms, with a point before the decimals. */
  weight: string
  /** Centimetres. */
  height: string
  /** The invitation's id, and the proof that its mail was read at this address. Both come from its link. */
  invitation?: string
  proof?: string
}

/** The health questions, in their order. */
export const healthFields = ['parq1', 'parq2', 'parq3', 'parq4', 'parq5', 'parq6', 'parq7'] as const
type HealthField = (typeof healthFields)[number]

/** Required fields. */
export type SignUpField = Exclude<keyof SignUpAnswers, 'gender' | 'target' | 'invitation' | 'proof'>

/** The required fields and the terms, which have to be accepted too but are not passed on. */
export type AskedField = SignUpField | 'terms'

export interface SignUpStep extends FormStep<AskedField> {
  title: string
}

export const steps: readonly SignUpStep[] = [
  {
    id: '', title: 'Cuenta', heading: '¡Vamos a por ello!', text: 'Lo primero es crearte una cuenta',
    fields: ['name', 'surname', 'email', 'password', 'terms'],
  },
  {
    id: 'genero', title: 'Género', heading: 'Antes de empezar necesito conocerte un poco más', text: 'Eres...',
    fields: [], goesOnByItself: true,
  },
  { id: 'objetivo', title: 'Objetivo', heading: '¿Cúal es tu objetivo?', fields: [], goesOnByItself: true },
  { id: 'edad', title: 'Edad', heading: '¿Cuál es tu fecha de nacimiento?', fields: ['birthdate'] },
  { id: 'peso', title: 'Peso', heading: '¿Cuánto pesas?', fields: ['weight'] },
  { id: 'altura', title: 'Altura', heading: '¿Cuánto mides?', fields: ['height'] },
  { id: 'salud-1', title: 'PAR-Q 1', heading: 'Hablemos de tu estado de salud', fields: healthFields.slice(0, 2) },
  { id: 'salud-2', title: 'PAR-Q 2', fields: healthFields.slice(2, 5) },
  { id: 'salud-3', title: 'PAR-Q 3', fields: healthFields.slice(5) },
]

const isFilled = (text: string) => text.trim() !== ''
const isAnswered: readonly Rule<string>[] = [[isFilled, 'Por favor, es necesario responder esta pregunta']]

const rules: Record<SignUpField, readonly Rule<string>[]> = {
  name: [[isFilled, 'Por favor, indica tu nombre']],
  surname: [[isFilled, 'Por favor, indica tus apellidos']],
  email: [
    [isFilled, 'Necesito una dirección de email para contactarte'],
    [isEmail, 'Tu email debe tener el formato nombre@ejemplo.com'],
  ],
  password: [[isFilled, 'Por favor, crea tu contraseña'], [isPassword, passwordRule]],
  birthdate: [[isFilled, 'Por favor, indica tu fecha de nacimiento'], ...birthdateRules],
  weight: [[isFilled, 'Por favor, indica tu peso'], ...weightRules],
  height: [[isFilled, 'Por favor, indica tu altura'], ...heightRules],
  parq1: isAnswered,
  parq2: isAnswered,
  parq3: isAnswered,
  parq4: isAnswered,
  parq5: isAnswered,
  parq6: isAnswered,
  parq7: isAnswered,
}

/** Returns the first mistake in a field. */
export const mistakeIn = (answers: Partial<SignUpAnswers>, field: SignUpField): string | undefined =>
  rules[field].find(([holds]) => !holds(answers[field] ?? ''))?.[1]

export const isComplete = (answers: Partial<SignUpAnswers>): answers is SignUpAnswers =>
  steps.every(({ fields }) => fields.every((field) => field === 'terms' || !mistakeIn(answers, field)))

/** Returns complete answers that wait for a payment. Once there is an account, only its email is left of them. */
export function waitingAnswers(): SignUpAnswers | undefined {
  const kept = checkoutState.formCompleted
  return kept && isComplete(kept) ? kept : undefined
}
