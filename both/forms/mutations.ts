import type { AnsweredQuestion } from '@/collections/forms'
import { Refusal, type Trainee } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { changeClients } from '../rights'

type ClientContext = MutationContext<Trainee>

/** Returns the open questions with the client's answers. The trainer may have answered others in the meantime. */
function fillIn(asked: AnsweredQuestion[], given: AnsweredQuestion[]): AnsweredQuestion[] {
  const isWhole = given.length === asked.length
  return asked.map(({ question }, index) => {
    const answered = isWhole ? given[index] : given.find((each) => each.question === question)
    return { question, answer: answered?.answer ?? '' }
  })
}

/** Returns the refusal for a form that was answered already, on another device or by the trainer. */
const notPending = () =>
  new Refusal('Ya estaba respondido, y valen las respuestas que se dieron entonces.', 'alreadyAnswered')

const tellTrainers = ({ server, caller }: ClientContext, form: string) =>
  server.insertRecentTask({ _id: caller.clientId }, false, 'completedForm', form)

/** Mutations with which a client answers forms. An answered form cannot be changed. */
export const mutations = {
  async sendCompletedInitialForm(context: ClientContext, clientId: string, given: AnsweredQuestion[]): Promise<void> {
    await changeClients(context, [clientId], ({ personalData }) => {
      const { initialForm = [], initialFormCompleted } = personalData
      if (initialFormCompleted !== false) throw notPending()
      personalData.initialForm = fillIn(initialForm, given)
      personalData.initialFormCompleted = true
      personalData.initialFormCompletedDate = context.at
    })
    tellTrainers(context, 'Formulario inicial')
  },

  async sendCompletedForm(
    context: ClientContext, clientId: string, given: { id: string; questions: AnsweredQuestion[] },
  ): Promise<void> {
    let title = ''
    await changeClients(context, [clientId], ({ personalData }) => {
      const form = personalData.forms?.find((sent) => sent.id === given.id && !sent.formCompleted)
      if (!form) throw notPending()
      title = form.name
      Object.assign(form, {
        questions: fillIn(form.questions, given.questions),
        formCompleted: true,
        formCompletedDate: context.at,
      })
    })
    tellTrainers(context, title)
  },
}
