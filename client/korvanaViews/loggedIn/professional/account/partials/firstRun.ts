import type { FormStep } from '@/client/korvanaViews/common/fields/formStep'
import type { ServiceMode } from '@/collections/people'
import type { ProfessionalPersonalData } from '@/collections/professionals'

/** What a new trainer is asked first. */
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
  /** Who gets to see the answer. */
  note?: string
  /** Said when there is no answer. */
  missing: string
  options?: readonly (readonly [value: Answer, label: string])[]
  /** Of the input. */
  attributes?: Record<string, string>
}

const today = new Date().toISOString().slice(0, 10)
const toClients = 'Visible para tus clientes'
const toNobody = 'No visible para los clientes'

export const questions: { readonly [F in FirstRunField]: Question<FirstRunAnswers[F]> } = {
  name: {
    label: 'Nombre', note: toClients, missing: 'Por favor, indica tu nombre',
    attributes: { autocomplete: 'given-name', autocapitalize: 'words' },
  },
  surname: {
    label: 'Apellidos', note: toClients, missing: 'Por favor, indica tus apellidos',
    attributes: { autocomplete: 'family-name', autocapitalize: 'words' },
  },
  businessNumber: {
    label: '¿Cúantos clientes gestionas?', missing: 'Por favor, selecciona una opción',
    options: [
      ['1-5', '1-5 clientes'],
      ['6-15', '6-15 clientes'],
      ['16-30', '16-30 clientes'],
      ['31-50', '31-50 clientes'],
      ['+50', 'Más de 50 clientes'],
      ['noClients', 'Aún no tengo clientes'],
      ['noPorfessional', 'No soy un profesional del fitness'],
    ],
  },
  businessType: {
    label: '¿Tipo de servicios?', missing: 'Por favor, selecciona una opción',
    options: [['presential', 'Presencial'], ['remote', 'Online'], ['hybrid', 'Ambos']],
  },
  phone: {
    label: 'Teléfono', note: toNobody, missing: 'Por favor, introduce un teléfono de contacto',
    attributes: { type: 'tel', autocomplete: 'tel' },
  },
  birthdate: {
    label: 'Fecha de nacimiento', note: toNobody, missing: 'Por favor, indica tu fecha de nacimiento',
    attributes: { type: 'date', placeholder: 'aaaa-mm-dd', min: '1900-01-01', max: today, autocomplete: 'bday' },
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

/** The last step, which asks what nobody else sees, has no stage of its own. */
export const stages = ['Datos personales', 'Foto de perfil', 'Personalización']

export function mistakeIn(answers: Partial<FirstRunAnswers>, field: FirstRunField): string | undefined {
  const answer = answers[field]?.trim()
  if (!answer) return questions[field].missing
  return field === 'birthdate' && answer > today ? 'Esta fecha aún no ha llegado' : undefined
}

export const isComplete = (answers: Partial<FirstRunAnswers>): answers is FirstRunAnswers =>
  steps.every(({ fields }) => fields.every((field) => !mistakeIn(answers, field)))
