import type { ClientPersonalData } from '@/collections/clients'
import type { FormTemplate } from '@/collections/forms'
import { now } from '@/collections/types'

export type SentForm = Pick<FormTemplate, 'name' | 'questions'>

/**
 * Sends a form to a client. The first one becomes the initial form. A later one never does, even if the trainer has
 * filled in the first one and there is no initial form any more.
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
