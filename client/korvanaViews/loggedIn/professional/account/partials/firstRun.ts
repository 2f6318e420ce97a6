import type { FormStep } from '@/client/korvanaViews/common/fields/formStep'
import { birthdateRules, type FieldType, mistakeOf, type Rule } from '@/client/korvanaViews/common/fields/rules'
import type { ServiceMode } from '@/collections/people'
import type { ProfessionalPersonalData } from '@/collections/professionals'

/** A new trainer's answers in the first-run wizard. */
export interface FirstRunAnswers {
  name: string
  surname: string
  businessNumber: NonNullable<ProfessionalPersonalData['businessNumber']>
  businessType: ServiceMode
  phone: string
  /** "YYYY-MM-DD" */
  birthdate: string
}
export type FirstRunField = keyof FirstRunAnswers

interface Question<Answer> {
  label: string
  /** A note on who can see the answer. */
  note?: string
  /** The error message for a missing answer. */
  missing: string
  rules?: readonly Rule<string>[]
  type?: FieldType
  options?: readonly { value: Answer; label: string }[]
  /** Attributes of the input element. */
  attributes?: Record<string, string>
}

const today = new Date().toISOString().slice(0, 10)
const toClients = 'Visible para tus clientes'
const toNobody = 'No visible para los clientes'
const choice = {
  type: 'select', missing: 'Por favor, selecciona una opción', attributes: { placeholder: 'Seleciona una opción' },
} as const

export const questions: { readonly [F in FirstRunField]: Question<FirstRunAnswers[F]> } = {
  name: {
    label: 'Nombre', note: toClients, missing: 'Por favor, indica tu nombre',
    attributes: { autocomplete: 'given-name', autocapitalize: 'words', maxlength: '100' },
  },
  surname: {
    label: 'Apellidos', note: toClients, missing: 'Por favor, indica tus apellidos',
    attributes: { autocomplete: 'family-name', autocapitalize: 'words', maxlength: '100' },
  },
  businessNumber: {
    ...choice, label: '¿Cúantos clientes gestionas?',
    options: [
      { value: '1-5', label: '1-5 clientes' },
      { value: '6-15', label: '6-15 clientes' },
      { value: '16-30', label: '16-30 clientes' },
      { value: '31-50', label: '31-50 clientes' },
      { value: '+50', label: 'Más de 50 clientes' },
      { value: 'noClients', label: 'Aún no tengo clientes' },
      { value: 'noPorfessional', label: 'No soy un profesional del fitness' },
    ],
  },
  businessType: {
    ...choice, label: '¿Tipo de servicios?',
    options: [
      { value: 'presential', label: 'Presencial' },
      { value: 'remote', label: 'Online' },
      { value: 'hybrid', label: 'Ambos' },
    ],
  },
  phone: {
    label: 'Teléfono', note: toNobody, missing: 'Por favor, introduce un teléfono de contacto',
    type: 'tel', attributes: { autocomplete: 'tel', maxlength: '50' },
  },
  birthdate: {
    label: 'Fecha de nacimiento', note: toNobody, missing: 'Por favor, indica tu fecha de nacimiento',
    type: 'date', rules: birthdateRules,
    attributes: { min: '1900-01-01', max: today, autocomplete: 'bday' },
  },
}

export const steps: readonly FormStep<FirstRunField>[] = [
  { id: '', heading: 'Cuentanos más sobre ti', fields: ['name', 'surname', 'businessNumber', 'businessType'] },
  { id: 'foto', heading: 'Ahora, ¡foto con tu mejor sonrisa!', text: 'Podrás editarla más tarde', fields: [] },
  { id: 'marca', heading: 'Para acabar, ¡dale tu toque!', fields: [] },
  {
    id: 'contacto', heading: '¡Por último unos datos personales!',
    text: 'Tus clientes y equipo no tendrán acceso a estos datos', fields: ['phone', 'birthdate'],
  },
]

/** The titles of the progress bar. The last step asks for data that nobody else sees, and has no title of its own. */
export const stages = ['Datos personales', 'Foto de perfil', 'Personalización']

export function mistakeIn(answers: Partial<FirstRunAnswers>, field: FirstRunField): string | undefined {
  const { missing, rules } = questions[field]
  return mistakeOf<string>(answers[field], { required: missing, rules })
}

export const isComplete = (answers: Partial<FirstRunAnswers>): answers is FirstRunAnswers =>
  steps.every(({ fields }) => fields.every((field) => !mistakeIn(answers, field)))
