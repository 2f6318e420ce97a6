import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { button, crash, keptDraft, press } from '../../gestures'
import { editors, team, to } from './table'

/** Tests that nothing unsaved is lost: each editor restores it after a crash, and asks about it on every way out. */

const { owner, open } = team

test.each(editors)('Unsaved text in $file is restored after a crash, and leaving asks first', async (editor) => {
  const { by = owner, path, open: begin = async () => {}, field, text = 'A medias' } = editor
  const { leave, keeps, isPart } = editor
  const lost = await open(by, path, { width: 1280 })
  await begin(lost)
  const before = await lost.locator(field).inputValue()
  await lost.locator(field).fill(text)
  await keptDraft(lost, text)
  await crash(lost)

  const page = await lost.context().newPage()
  const typed = page.locator(field)
  await page.goto(path)
  await begin(page)
  await page.getByText('Aquí tienes lo que dejaste sin guardar.').waitFor()
  expect(await typed.inputValue()).toBe(text)
  if (leave === false) {
    await press(page, 'Empezar de nuevo')
    return expect(await typed.inputValue()).toBe(before)
  }

  const goBack = () => page.evaluate(() => history.back())
  const leaveScreen = () => to(path === '/chat' ? '/clientes' : '/chat')(page)
  await (isPart ? leaveScreen() : goBack())
  await (keeps ? begin(page) : press(page, 'Seguir editando'))
  expect(await typed.inputValue()).toBe(text)

  const dialog = page.locator('.modal.show').last()
  if (!isPart) await (leave ? button(page, leave) : button(dialog, 'Cerrar')).click()
  if (isPart || keeps) await leaveScreen()
  if (keeps) {
    await press(page, 'Seguir editando')
    await button(dialog, 'Cerrar').click()
    await leaveScreen()
  }
  await press(page, 'Descartar')
  await typed.waitFor({ state: 'hidden' })
  if (isPart || keeps) await goBack()
  await begin(page)
  expect(await typed.inputValue()).toBe(before)
})

// Not in the table, since nothing is typed into this form.
test('An unsaved photo in PicturesForm.vue is restored after a crash, and leaving asks first', async () => {
  const path = '/editar-perfil-profesional'
  const lost = await open(owner, path, { width: 1280 })
  await lost.setInputFiles('#fileInputPhoto', 'public/img/tansformation5_2.jpg')
  await lost.getByRole('progressbar', { name: 'Subiendo' }).waitFor({ state: 'detached' })
  await keptDraft(lost, 'profilePhoto')
  await crash(lost)

  const page = await lost.context().newPage()
  await page.goto(path)
  await page.getByText('Aquí tienes lo que dejaste sin guardar.').waitFor()
  await to('/chat')(page)
  await press(page, 'Descartar')
  await page.waitForURL('**/chat')
})

// Not in the table either, since no field contains the tags that were typed.
test('Unsaved tags in addTagsMultiModal.vue are restored after a crash, and leaving asks first', async () => {
  const begin = async (page: Page) => {
    await press(page, 'Etiquetar clientes')
    await page.locator('#grid-basic tbody input').first().check()
    await press(page, 'Añadir etiquetas 1')
  }
  const lost = await open(owner, '/clientes', { width: 1280 })
  await begin(lost)
  await lost.locator('#inputTagsClient').fill('Verano,')
  await keptDraft(lost, 'Verano')
  await crash(lost)

  const page = await lost.context().newPage()
  await page.goto('/clientes')
  await begin(page)
  await page.getByText('Aquí tienes lo que dejaste sin guardar.').waitFor()
  await button(page, 'Quitar Verano').waitFor()
  await to('/chat')(page)
  await press(page, 'Descartar')
  await page.waitForURL('**/chat')
})

test('Every editor is in the table', () => {
  const files = readdirSync('client', { recursive: true, encoding: 'utf8' }).filter((file) => /\.(ts|vue)$/.test(file))
  const users = files.filter((file) =>
    /import \{[^}]*\buseDraft\b[^}]*\} from '[^']*drafts\/useDraft'/.test(readFileSync(join('client', file), 'utf8')))
  const tried = [...editors.map(({ file }) => file), 'PicturesForm.vue', 'addTagsMultiModal.vue']
  expect(tried.sort()).toEqual(users.map((file) => basename(file)).sort())
})
