import { expect, it } from 'vitest'
import { refused, testTeam } from '../team'

const { db, owner, collaborator, newClient } = await testTeam()

const stored = async (id: string) => (await db.clients.get(id))!
const form = (name: string, ...questions: string[]) =>
  ({ name, automatic: false, questions: questions.map((question) => ({ question })) })
const answer = (text: string) => [{ question: 'inventada', answer: text }]

it('A client is no longer asked questions that a trainer has answered for him', async () => {
  const client = await newClient('Sol')
  const [first, later] = [form('Inicial', '¿Duermes?'), form('Visita', '¿Dolor?')]
  for (const sent of [first, later]) await owner.call('sendInitialForm', client.id, sent)
  // The pending form `Visita` comes first, under another name, as if its template had been renamed.
  for (const { name, questions } of [{ ...later, name: 'Consulta' }, first, later]) {
    const answered = questions.map((asked) => ({ ...asked, answer: `Sí, ${name}` }))
    await owner.call('sendCompletedFormFromPT', client.id, { name, questions: answered })
  }
  const { personalData } = await stored(client.id)
  expect(personalData).not.toHaveProperty('initialFormCompleted')
  // The id `private` marks forms that the trainer has filled in.
  expect(personalData.forms).toMatchObject(['Consulta', 'Inicial', 'Visita'].map((name) =>
    ({ name, id: 'private', formCompleted: true, questions: [{ answer: `Sí, ${name}` }] })))

  await owner.call('sendInitialForm', client.id, form('Mensual', '¿Descansas?'))
  expect((await stored(client.id)).personalData.forms?.at(-1)).toMatchObject({ name: 'Mensual', formCompleted: false })
})

it('Questions that a trainer leaves blank stay open for the client, even if she has the form open', async () => {
  const client = await newClient('Luz')
  const questions = ['¿Duermes?', '¿Dolor?', '¿Fumas?']
  const [first, later] = [form('Inicial', ...questions), form('Visita', ...questions.toReversed())]
  for (const sent of [first, later]) await owner.call('sendInitialForm', client.id, sent)
  const filledIn = ({ name, questions: asked }: typeof first, answered: string) =>
    ({ name, questions: asked.map(({ question }) => ({ question, answer: question === answered ? 'Sí' : ' ' })) })
  for (const sent of [first, later]) {
    for (const answered of ['¿Duermes?', '¿Fumas?']) {
      await owner.call('sendCompletedFormFromPT', client.id, filledIn(sent, answered))
    }
  }

  const own = questions.map((question) => ({ question, answer: `Suya: ${question}` }))
  await client.call('sendCompletedInitialForm', client.id, own)
  const pending = (await stored(client.id)).personalData.forms!.filter(({ formCompleted }) => !formCompleted)
  expect(pending).toMatchObject([{ name: 'Visita', questions: [{ question: '¿Dolor?' }] }])
  await client.call('sendCompletedForm', client.id, { id: pending[0]!.id, questions: own })
  const { initialForm, initialFormCompleted, forms = [] } = (await stored(client.id)).personalData
  const hers = [{ question: '¿Dolor?', answer: 'Suya: ¿Dolor?' }]
  expect([initialForm, initialFormCompleted]).toEqual([hers, true])
  expect(forms.filter(({ id }) => id !== 'private')).toMatchObject([{ formCompleted: true, questions: hers }])
})

it('A form can be answered only once, and later calls do not change the answers', async () => {
  const client = await newClient('Nora', [collaborator])
  await collaborator.subscribe('allRecentTasks')
  const first = form('Primero', '¿Duermes?')
  await owner.call('sendInitialForm', client.id, first)
  await expect(collaborator.call('sendInitialForm', client.id, first)).rejects.toMatchObject(refused('ya está enviado'))
  await client.call('sendCompletedInitialForm', client.id, answer('Ocho horas'))
  await expect(client.call('sendCompletedInitialForm', client.id, answer('')))
    .rejects.toMatchObject(refused('Ya estaba respondido'))

  await collaborator.call('sendInitialForm', client.id, first)
  const visit = { name: 'Visita', questions: [{ question: '¿Dolor?', answer: 'No' }] }
  await collaborator.call('sendCompletedFormFromPT', client.id, visit)
  const pending = (await stored(client.id)).personalData.forms![0]!
  await client.call('sendCompletedForm', client.id, { ...pending, questions: answer('Nueve') })
  await expect(client.call('sendCompletedForm', client.id, { ...pending, questions: answer('') }))
    .rejects.toMatchObject(refused('Ya estaba respondido'))
  await expect(client.call('sendCompletedForm', client.id, { id: 'private', questions: answer('') }))
    .rejects.toMatchObject(refused('Ya estaba respondido'))

  expect((await stored(client.id)).personalData).toMatchObject({
    initialForm: [{ question: '¿Duermes?', answer: 'Ocho horas' }], initialFormCompleted: true,
    forms: [
      { name: 'Primero', formCompleted: true, questions: [{ question: '¿Duermes?', answer: 'Nueve' }] },
      { name: 'Visita', id: 'private', formCompleted: true, questions: [{ question: '¿Dolor?', answer: 'No' }] },
    ],
  })
  const feed = () => collaborator.cache.collection('recentTasks')
    .find(({ clientId }) => clientId === client.id)
    .map(({ type, text }) => `${type} ${text}`)
  await expect.poll(() => feed().sort()).toEqual(['completedForm Formulario inicial', 'completedForm Primero'])
})
