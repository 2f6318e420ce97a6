import { readFileSync, writeFileSync } from 'node:fs'
import { expect, it, vi } from 'vitest'
import { midnight } from '@/server/demo/days'
import { pathOf } from '@/server/platform/files/folder'
import { seeSuccess } from '../gestures'
import { browserTeam } from '../support'

const { server, db, owner, client, insert, open } = await browserTeam()

async function picture(type: string, file: string): Promise<string> {
  const content = readFileSync(`server/demo/pictures/${file}`)
  const meta = { type, team: owner.id, professionalId: owner.id }
  const id = await insert('Images', { name: file, type: 'image/jpeg', size: content.length, meta })
  writeFileSync(pathOf(server.services, id), content)
  return id
}

const images = { profileId: await picture('profilePhoto', 'laura.jpg') }
await db.professionals.update(owner.id, ({ personalData }) => void (personalData.images = images))
const photos = [await picture('exercisePhoto', 'marta.jpg')]

const simple = (name: string, fields = {}) =>
  ({ type: 'simple', exerciseId: name, name_provisional: name, sets: 3, target: '8-10 reps', rest: '90', ...fields })
const member = (name: string) =>
  ({ supersetExerciseId: name, supersetName_provisional: name, supersetTarget: '12 reps', supersetRest: '0' })
const sets = [{ reps: '10', weight: '40' }, { reps: '', weight: '' }]
const exercises = ['Calentamiento', 'Fuerza', 'Final'].flatMap((titleBlock) => [
  { type: 'block', blockId: titleBlock, titleBlock },
  simple('Sentadilla <b>búlgara</b> con mancuernas', { images_provisional: photos, result: { sets } }),
  simple('Peso muerto'),
  { type: 'rest', exerciseId: 'rest', rest: '2700' },
  { type: 'superset', exerciseId: 'superset', rounds: 4, supersetExercises: [member('Curl'), member('Fondos')] },
])
const workout = { name: 'Pierna', description: 'Calienta bien.\nBebe agua.', exercises }
await insert('calEvents', {
  clientId: client.id, type: 'workout', title: 'Pierna', date: midnight(0), completed: false, removed: false, workout,
})

it('A workout\'s sheet is printed without the rest of the page, repeatedly, and mailed with pictures', async () => {
  const page = await open(owner, `/clientes/${client.id}/planificacion`, { width: 1280 })
  await page.evaluate(() => (window.print = () => void (document.body.dataset.printed = document.title)))
  await page.locator('#calendar').getByText('Pierna').click()
  async function choose(name: string): Promise<void> {
    await page.getByRole('button', { name: 'Imprimir o enviar' }).click()
    await page.getByRole('menuitem', { name }).click()
  }

  const sheet = page.locator('#printbasicworkouts')
  for (let time = 0; time < 2; time++) {
    await page.evaluate(() => delete document.body.dataset.printed)
    await choose('Imprimir')
    await page.locator('body[data-printed=Pierna]').waitFor()
    expect(await sheet.isVisible()).toBe(false)
  }
  await page.emulateMedia({ media: 'print' })
  const onPaper = await page.locator('body > :visible').evaluateAll((all) => all.map(({ id }) => id))
  expect(onPaper).toEqual(['printbasicworkouts'])
  // Creating a PDF is printing too, so the sheet is removed afterwards.
  const pdf = await page.pdf({ preferCSSPageSize: true })
  expect(pdf.toString('latin1').match(/MediaBox \[0 0 59[45]\.\d+ 84[12]\.\d+\]/g)).toHaveLength(2)
  await sheet.waitFor({ state: 'detached' })
  await page.emulateMedia({ media: 'screen' })

  const mails = vi.spyOn(server.services.mail, 'send')
  await choose('Enviar')
  await page.getByRole('button', { name: 'Continuar' }).click()
  await seeSuccess(page, 'El workout se ha enviado')
  const { to, subject, text, attachments } = mails.mock.calls[0]![0]
  expect([to, subject]).toEqual([client.email, 'Pierna'])
  expect(attachments?.map(({ filename }) => filename)).toEqual(['laura.jpg', 'marta.jpg'])
  for (const line of [
    'Calentamiento', 'Sentadilla <b>búlgara</b>', '3 series x 8-10 reps', "90'' de descanso", '10 x 40kg',
    'Sin resultado para esta serie', 'Descansa durante 2700 segundos', 'Superserie de 4 rondas', 'Fondos',
  ]) expect(text).toContain(line)

  await choose('Imprimir')
  await sheet.waitFor({ state: 'attached' })
  // A sign-out in another tab, before the browser has reported the end of printing.
  await page.evaluate(() => void dispatchEvent(new StorageEvent('storage', { key: 'korvana-login' })))
  await sheet.waitFor({ state: 'detached' })
})
