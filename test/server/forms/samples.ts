import { sendForm } from '@/server/forms/shared/sendForm'
import { fixture, type MethodSamples } from '../rights/sample'

const form = { name: 'Hábitos', questions: [{ question: '¿Duermes bien?', answer: 'Sí' }] }

/** The client has to answer the initial form, and one more, whose id this gives. */
const pendingForm = fixture(async ({ db, client, newId }) => {
  const id = newId()
  await db.clients.update(client.id, ({ personalData }) => {
    sendForm(personalData, form, newId())
    sendForm(personalData, form, id)
  })
  return id
})

export const methods: MethodSamples = {
  sendInitialForm: { by: 'trainer', args: ({ client }) => [client.id, form] },
  sendCompletedFormFromPT: { by: 'trainer', args: ({ client }) => [client.id, form] },
  sendCompletedInitialForm: { by: 'client', given: pendingForm, args: ({ client }) => [client.id, form.questions] },
  sendCompletedForm: { by: 'client', args: async (own) => [own.client.id, { ...form, id: await pendingForm(own) }] },
}
