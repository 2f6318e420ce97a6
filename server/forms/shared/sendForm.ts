import type { ClientPersonalData } from '@/collections/clients'
import type { FormTemplate } from '@/collections/forms'
import { now } from '@/collections/types'

export type SentForm = Pick<FormTemplate, 'name' | 'questions'>

/**
 * The form with which a trainer begins has a place of its own, which is taken only once: not either by the next one,
 * when she has filled in the first herself.
 */
export function sendForm(
  person: ClientPersonalData,
  { name: title, questions: asked }: SentForm,
  formId: string,
): void {
  const blank = asked.map((each) => ({ question: each.question, answer: '' }))
  if (!person.initialForm?.length && !person.forms?.length) {
    Object.assign(person, { initialForm: blank, initialFormCompleted: false, initialFormCompletedDate: now() })
    return
  }
  const sent = { name: title, id: formId, formCompleted: false, formCompletedDate: now(), questions: blank }
  person.forms = [...(person.forms ?? []), sent]
}
