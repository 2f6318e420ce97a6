import { expect, it } from 'vitest'
import { keptDraft, seeSuccess } from '../gestures'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const forms = [{ name: 'Viejo', automatic: false, questions: [] }]
const { db, owner, newClient, open } = await browserTeam({ owner: { forms } })

const stored = async () => (await db.professionals.get(owner.id))?.forms

it('A trainer writes a form, orders its questions, and deletes another', async () => {
  const page = await open(owner, '/libreria/formulario-inicial')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Añadir formulario').click()
  for (const question of ['Uno', 'Dos\n  líneas', 'Sobra']) {
    await page.locator('#questionTextBox').fill(question)
    await page.locator('#newQuestion').click()
  }
  await button('Mover la pregunta 2').press('ArrowUp')
  await button('Eliminar la pregunta 3').click()
  await page.locator('#questionTextBox').fill('Última')
  await page.getByLabel('Enviar automáticamente').check()
  expect(await flawsOf(page)).toEqual([])

  // Neither a name that is in use nor Escape loses the form.
  await page.locator('#formName').fill('Viejo')
  await page.locator('#saveForm').click()
  await page.getByText('Intente cambiar el nombre!').waitFor()
  await button('OK').click()
  await page.locator('#formName').fill('Nuevo')
  await page.keyboard.press('Escape')
  await button('Seguir editando').click()
  await page.locator('#saveForm').click()
  await page.getByText('Envío Automático').waitFor()

  await button('Ver/Editar Viejo').click()
  await page.locator('#deleteForm').click()
  await button('Si, eliminar').click()
  await seeSuccess(page, 'Formulario eliminado con éxito')
  const questions = ['Dos líneas', 'Uno', 'Última'].map((question) => ({ question }))
  expect(await stored()).toEqual([{ id: expect.any(String), name: 'Nuevo', automatic: true, questions }])

  // A draft survives a reload, and saving it does not undo what was saved on another device meanwhile.
  await button('Ver/Editar Nuevo').click()
  await page.getByLabel('Enviar automáticamente').uncheck()
  await page.locator('#questionTextBox').fill('De aquí')
  await page.locator('#newQuestion').click()
  await keptDraft(page, 'De aquí')
  await page.reload()
  const elsewhere = [{ question: 'De allí' }, ...questions.slice(1)]
  await owner.call('updateForm', { name: 'Nuevo', automatic: true, questions: elsewhere }, 'Nuevo')
  await button('Ver/Editar Nuevo').click()
  await page.locator('#saveForm').click()
  const both = [...elsewhere, { question: 'De aquí' }]
  await expect.poll(stored).toEqual([{ id: expect.any(String), name: 'Nuevo', automatic: false, questions: both }])
})

it('A client\'s answers stay with their questions when her trainer answers another one for her', async () => {
  const client = await newClient('Ana')
  const form = { name: 'Visita', questions: ['Peso', 'Notas', 'Sueño', 'Notas'].map((question) => ({ question })) }
  await owner.call('sendInitialForm', client.id, { ...form, automatic: false })
  const page = await open(client, '/dashboard-cliente')
  await page.getByRole('button', { name: 'Completar' }).click()
  const answers = page.locator('#questionnaire textarea')
  await answers.nth(2).fill('Siete horas')
  await answers.nth(3).fill('Sin café')
  await keptDraft(page, 'Sin café')

  const answered = form.questions.map(({ question }) => ({ question, answer: question === 'Peso' ? '62' : '' }))
  await owner.call('sendCompletedFormFromPT', client.id, { ...form, questions: answered })
  const written = () => Promise.all([0, 1, 2].map((index) => answers.nth(index).inputValue()))
  await expect.poll(() => answers.count()).toBe(3)
  expect(await written()).toEqual(['', 'Siete horas', 'Sin café'])
  await page.reload()
  await expect.poll(written).toEqual(['', 'Siete horas', 'Sin café'])
})
