import type { AnsweredQuestion, FormTemplate } from '@/collections/forms'
import { deed, place, type StormArea } from '../act'

interface Sent {
  clientId: string
  questions: AnsweredQuestion[]
}

const sent = place<Sent>(
  (read) => read('clients').flatMap(({ _id: clientId, personalData: { initialForm = [], forms = [] } }) =>
    [initialForm, ...forms.map(({ questions }) => questions)].map((questions) => ({ clientId, questions }))),
  ({ clientId }, _, reaches) => reaches(clientId),
)

const templates = place<FormTemplate & { owner: string }>(
  (read) => read('professionals').flatMap(({ _id, forms = [] }) => forms.map((form) => ({ ...form, owner: _id }))),
  ({ owner }, { id }) => owner === id,
)

export const area: StormArea = {
  acts: {
    'sends a form': {
      by: ['owner', 'collaborator'],
      does: ({ mark, client }) =>
        deed('sendInitialForm', [client.id, { name: mark, questions: [{ question: mark }] }], { in: sent }),
    },
    'fills in a form for a client': {
      by: ['owner', 'collaborator'],
      does: ({ mark, client }) => deed('sendCompletedFormFromPT', [
        client.id, { name: mark, questions: [{ question: mark, answer: 'Sí' }] },
      ], { in: sent }),
    },
    'answers a form': {
      by: ['client'],
      does({ mark, me, read, oneOf }) {
        const own = read('clients').find(({ _id }) => _id === me.id)?.personalData
        const form = oneOf(own?.forms?.filter(({ formCompleted }) => !formCompleted) ?? [])
        const questions = form?.questions.map((question) => ({ ...question, answer: mark }))
        return questions && deed('sendCompletedForm', [me.id, { id: form!.id, questions }], { in: sent })
      },
      refusals: /Ya estaba respondido/,
    },
    'writes a form': {
      by: ['owner', 'collaborator'],
      does: ({ mark }) =>
        deed('addFormQuestions', [{ name: mark, automatic: false, questions: [] }], { in: templates }),
    },
    'deletes a form': {
      by: ['owner', 'collaborator'],
      does({ me, read, oneOf }) {
        const forms = read('professionals').find(({ _id }) => _id === me.id)?.forms ?? []
        const removes = oneOf(forms)
        return removes && deed('deleteForm', [forms.indexOf(removes), removes.name, removes.id], { removes })
      },
      refusals: /ya no existe/,
    },
  },
}
