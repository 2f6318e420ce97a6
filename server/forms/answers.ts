import { z } from 'zod'
import { mutations } from '@/both/forms/mutations'
import { Refusal } from '@/both/platform/caller'
import { isSame } from '@/both/platform/edits'
import type { ClientPersonalData } from '@/collections/clients'
import type { AnsweredQuestion, FormQuestion, FormTemplate } from '@/collections/forms'
import { now } from '@/collections/types'
import { changeClient } from '@/server/clients/shared/change'
import { id, readFrom, shapeOf, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { clientMutation } from '@/server/platform/mutations'
import { sendForm, type SentForm } from './shared/sendForm'

/** Forms that trainers send and clients answer. A given answer cannot be changed. */

const question = shapeOf<FormQuestion>()({ question: text() })
const answered = shapeOf<AnsweredQuestion>()({ question: text(), answer: text(100_000) })
const questions = z.array(question).max(500)
const answers = z.array(answered).max(500)
const name = text(500)

const isSameWording = (one: FormQuestion[], other: FormQuestion[]): boolean =>
  isSame(one.map((each) => each.question), other.map((each) => each.question))

/** True if the client still has to answer the initial form, and it has these questions. Its name is not stored. */
const awaitsInitial = ({ initialForm = [], initialFormCompleted }: ClientPersonalData, form: SentForm): boolean =>
  !initialFormCompleted && isSameWording(initialForm, form.questions)

/** Returns the questions that a trainer has left blank, and that the client still has to answer. */
function leftOf(asked: AnsweredQuestion[], filledIn: AnsweredQuestion[]): AnsweredQuestion[] {
  const blank = new Set(filledIn.filter(({ answer }) => !answer?.trim()).map((each) => each.question))
  return asked.filter((each) => blank.has(each.question))
}

/**
 * True if the filled-in form is the client's initial one, which has no name and is recognised by its questions.
 * Questions that were answered earlier are no longer in `initialForm`.
 */
const isInitialIn = ({ initialForm = [], initialFormCompleted }: ClientPersonalData, form: SentForm): boolean =>
  !initialFormCompleted && initialForm.length > 0
  && initialForm.every((asked) => form.questions.some((each) => each.question === asked.question))

/** Deletes the initial form. If it stayed as a completed one, its answers would count as the client's own. */
function withdrawInitial(person: ClientPersonalData): void {
  delete person.initialForm
  delete person.initialFormCompleted
  delete person.initialFormCompletedDate
}

/** True if the client still has to answer exactly these questions. */
const isAwaited = (person: ClientPersonalData, form: SentForm): boolean =>
  awaitsInitial(person, form)
  || !!person.forms?.some((sent) => !sent.formCompleted && isSameWording(sent.questions, form.questions))

const sentForm = shapeOf<SentForm>()({ name, questions })
const filledInForm = shapeOf<SentForm>()({ name, questions: answers.min(1) })

export const formMethods = {
  sendInitialForm: method('trainer', [id, readFrom<FormTemplate>()(sentForm)], async (context, clientId, form) => {
    if (!form.questions.length) throw new Refusal('Este formulario todavía no tiene preguntas.')
    await changeClient(context, clientId, ({ personalData }) => {
      if (isAwaited(personalData, form)) {
        throw new Refusal('Este formulario ya está enviado, y el cliente todavía no lo ha respondido.')
      }
      sendForm(personalData, form, context.newId())
    })
  }),

  /**
   * Saves a form that a trainer has filled in with the client, who need not answer it again. The id `private` marks it.
   */
  sendCompletedFormFromPT: method('trainer', [id, filledInForm], async (context, clientId, form) => {
    await changeClient(context, clientId, ({ personalData }) => {
      const completed = { ...form, id: 'private', formCompleted: true, formCompletedDate: now() }
      const forms = personalData.forms ?? []
      const open = forms.find((sent) =>
        !sent.formCompleted && (sent.name === form.name || isSameWording(sent.questions, form.questions)))
      const left = leftOf(open?.questions ?? personalData.initialForm ?? [], form.questions)
      if (open && !left.length) return void Object.assign(open, completed)
      if (open) open.questions = left
      else if (isInitialIn(personalData, form)) {
        if (left.length) personalData.initialForm = left
        else withdrawInitial(personalData)
      }
      personalData.forms = [...forms, completed]
    })
  }, { long: true }),

  sendCompletedInitialForm: clientMutation([id, answers], mutations.sendCompletedInitialForm, { long: true }),
  sendCompletedForm: clientMutation(
    [id, z.object({ id, questions: answers })], mutations.sendCompletedForm, { long: true },
  ),
}
