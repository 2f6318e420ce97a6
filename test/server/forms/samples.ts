import { sendForm } from '@/server/forms/shared/sendForm'
import { fixture, type MethodSamples } from '../rights/sample'

const form = { name: 'Hábitos', questions: [{ question: '¿Duermes bien?', answer: 'Sí' }] }

/** Sends the client the initial form and another one, and returns the id of the second. */
const pendingForm = fixture(async ({ db, client, newId }) => {
  const id = newId()
  await db.clients.update(client.id, ({ personalData }) => {
    sendForm(personalData, form, newId())
    sendForm(personalData, form, id)
  })
  return id
})

/** Creates a template of the trainer, and returns its name and its id. Others may have one with the same name. */
const template = fixture(async ({ db, trainer, newId }) => {
  const [name, id] = ['Ficha', newId()]
  await db.professionals.update(trainer.id, (own) => void (own.forms = [{ id, name, automatic: false, questions: [] }]))
  return [name, id] as const
})
const written = { ...form, automatic: false }

export const methods: MethodSamples = {
  addFormQuestions: { by: 'trainer', given: template, args: () => [written] },
  updateForm: { by: 'trainer', args: async (own) => [written, ...await template(own)] },
  deleteForm: { by: 'trainer', args: async (own) => [0, ...await template(own)] },
  sendInitialForm: { by: 'trainer', args: ({ client }) => [client.id, form] },
  sendCompletedFormFromPT: { by: 'trainer', args: ({ client }) => [client.id, form] },
  sendCompletedInitialForm: { by: 'client', given: pendingForm, args: ({ client }) => [client.id, form.questions] },
  sendCompletedForm: { by: 'client', args: async (own) => [own.client.id, { ...form, id: await pendingForm(own) }] },
}
