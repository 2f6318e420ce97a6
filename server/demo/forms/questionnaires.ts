import type { ClientPersonalData } from '@/collections/clients'
import type { AnsweredQuestion, ClientForm, FormTemplate } from '@/collections/forms'
import { newId } from '@/server/platform/database/store'
import { daysFromNow } from '../days'

/** The forms of the studio, and what its clients have answered. */

const template = (name: string, automatic: boolean, ...questions: string[]): FormTemplate =>
  ({ id: newId(), name, automatic, questions: questions.map((question) => ({ question })) })

const habits = template(
  'Hábitos',
  true,
  '¿Cuántas horas duermes?',
  '¿Qué días puedes entrenar?',
  '¿Tienes alguna lesión?',
)
const review = template(
  'Revisión mensual',
  false,
  '¿Cómo te has sentido este mes?',
  '¿Qué te ha costado más?',
  '¿Qué cambiarías del plan?',
)
const pains = template('Molestias', false, '¿Dónde notas la molestia?', '¿Desde cuándo?', '¿Qué la alivia?')
export const formTemplates = [habits, review, pains]

interface Sent {
  /** Days since the form was answered, or sent if there are no answers yet. */
  daysAgo: number
  answers?: string[]
}

/** Answers to the form that every new client gets. */
const initial: Record<string, Sent> = {
  Marta: { daysAgo: 139, answers: [
    'Unas siete',
    'Lunes, miércoles y sábado',
    'Un esguince de tobillo hace dos años, ya recuperado',
  ] },
  Javier: { daysAgo: 94, answers: ['Seis, con suerte', 'Martes y jueves a mediodía', 'No'] },
  Carmen: { daysAgo: 208, answers: ['Ocho', 'Cualquier mañana', 'Artrosis en la rodilla derecha'] },
  Pablo: { daysAgo: 60, answers: ['Ocho', 'De lunes a viernes', 'No'] },
  Lucía: { daysAgo: 1 },
  Iván: { daysAgo: 2 },
  Elena: { daysAgo: 3, answers: [
    'Siete y media',
    'Martes, jueves y domingo',
    'Me molesta el hombro izquierdo al nadar',
  ] },
}

const later: Record<string, (Sent & { form: FormTemplate; filledInByTrainer?: true })[]> = {
  Marta: [
    { form: review, daysAgo: 31, answers: ['Con mucha energía', 'Las series de los jueves', 'Nada, ¡me encanta!'] },
    { form: review, daysAgo: 1 },
  ],
  Javier: [
    {
      form: pains,
      daysAgo: 16,
      answers: ['En la zona lumbar', 'Desde la mudanza', 'El calor y caminar'],
      filledInByTrainer: true,
    },
  ],
  Carmen: [{ form: pains, daysAgo: 40, answers: ['En la rodilla derecha', 'Desde hace años', 'La bicicleta suave'] }],
  Pablo: [{ form: review, daysAgo: 4 }],
}

const filled = ({ questions }: FormTemplate, answers: string[] = []): AnsweredQuestion[] =>
  questions.map(({ question }, index) => ({ question, answer: answers[index] ?? '' }))

export function formsOf(client: string): Partial<ClientPersonalData> {
  const first = initial[client]
  const forms = later[client]?.map(({ form, daysAgo, answers, filledInByTrainer }, index): ClientForm => ({
    name: form.name, id: filledInByTrainer ? 'private' : `formulario${index + 1}`,
    formCompleted: answers !== undefined, formCompletedDate: daysFromNow(-daysAgo), questions: filled(form, answers),
  }))
  return {
    ...(first && {
      initialForm: filled(habits, first.answers),
      initialFormCompleted: first.answers !== undefined,
      initialFormCompletedDate: daysFromNow(-first.daysAgo),
    }),
    forms,
  }
}
