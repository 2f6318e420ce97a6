import type { Locator, Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { not } from '@/both/platform/selector'
import { randomId } from '@/client/platform/randomId'
import { memberPassword } from '../../../server/support'
import { onDevice, press } from '../../gestures'
import { calls, fillIn, line, next, openEditor, readRefusal, salvaged, send } from './sending'
import { type Editor, editors, ofPerson, type Shared, team } from './table'

/** Tests the second use of each editor: on a record that others change or delete, offline, and for something new. */

const { db, owner, client } = team

beforeEach(() => {
  calls.refusing = undefined
  calls.done = []
  line.mend()
})

const repeated = editors.filter(({ send, isOnce, remembers }) => send !== false && !isOnce && !remembers)
test.each(repeated)('$file works a second time: offline, beside others, and for something new', async (editor) => {
  const { open: begin = async () => {}, text = 'A medias', shared, remove } = editor
  const page = await openEditor(editor)
  await begin(page)
  const id = await save(page, editor, text)
  if (shared === ofPerson) await correctUnsent(page, editor, text)
  if (typeof shared === 'object') await meetOthers(page, editor, shared, id)
  if (remove) await removeUnsent(page, editor, remove)
  const { again, fresh } = await openAnew(page, editor)
  // The record may arrive a moment after the form has opened.
  await expect.poll(fresh).toEqual(again)
})

test('A workout that is corrected offline, and then cannot be created, comes back with its correction', async () => {
  const editor = editors.find(({ file }) => file === 'workoutDraft.ts')!
  const { open: begin, field, shared } = editor
  const page = await openEditor(editor)
  const typed = page.locator(field)
  await begin!(page)
  await fillIn(page, editor, 'Fuerza')
  // The list has to be loaded, or the page could not show the workout in it.
  await page.getByLabel('Cargando').first().waitFor({ state: 'detached' })
  line.cut()
  await send(page, editor)
  await typed.waitFor({ state: 'hidden' })
  await (shared as Shared).open!(page, 'Fuerza')
  await typed.fill('Fuerza y salto')
  await send(page, editor)
  await typed.waitFor({ state: 'hidden' })
  calls.refusing = JSON.stringify('Fuerza')
  line.mend()
  await expect.poll(() => onDevice(page, 'calls')).toEqual([])
  await page.getByText('te espera al crear otro elemento').waitFor()
  await begin!(page)
  expect(await typed.inputValue()).toBe('Fuerza y salto')
})

test('A photo that is saved offline with its profile is sent once, and not again with the next change', async () => {
  const editor = editors.find(({ file }) => file === 'WholeProfileForm.vue')!
  const page = await openEditor(editor)
  await page.setInputFiles('#fileInputPhoto', 'public/img/tansformation5_2.jpg')
  await expect.poll(() => db.Images.count({ 'meta.type': 'profilePhoto' })).toBe(1)
  await fillIn(page, editor, 'Entreno')
  line.cut()
  await send(page, editor)
  await page.getByText(salvaged).waitFor()
  line.mend()
  await saved(page, editor, 'Entreno')
  await expect.poll(() => onDevice(page, 'calls')).toEqual([])
  await fillIn(page, editor, 'Entreno en casa')
  await send(page, editor)
  await saved(page, editor, 'Entreno en casa')
  const [[, first], [, next]] = calls.done.filter(({ name }) => name === 'updateProfessionalProfile')
    .map(({ args }) => JSON.parse(args) as unknown[]) as [unknown[], unknown[]]
  expect([first, next]).toEqual([expect.any(String), null])
})

test('A form that is edited further while its last text is refused keeps both, and reports no conflict', async () => {
  const editor = editors.find(({ file }) => file === 'ClientProfileForm.vue')!
  const page = await openEditor(editor)
  const notes = page.locator(editor.field)
  await editor.open!(page)
  line.cut()
  await notes.fill('Duerme mal')
  await send(page, editor)
  await notes.waitFor({ state: 'hidden' })
  await editor.open!(page)
  await page.locator('#updateAccount #phone').fill('611222333')
  calls.refusing = JSON.stringify('Duerme mal')
  line.mend()
  await page.getByText('está de nuevo en su sitio').waitFor()
  calls.refusing = undefined
  await send(page, editor)
  await saved(page, editor, '611222333')
  const { personalData } = (await db.clients.get(client.id))!
  expect(personalData).toMatchObject({ notes: 'Duerme mal', phone: '611222333' })
})

test('An event that is refused while the next one is being sent is reported, and returns to its form', async () => {
  const editor = editors.find(({ file }) => file === 'EventForm.vue')!
  const page = await openEditor(editor)
  const typed = page.locator(editor.field)
  const write = async (text: string) => {
    await editor.open!(page)
    await fillIn(page, editor, text)
  }
  await write('Primera')
  line.cut()
  await send(page, editor)
  await typed.waitFor({ state: 'hidden' })
  await write('Segunda')
  Object.assign(calls, { refusing: 'Primera', refused: [] })
  line.slow(1000, Infinity)
  line.mend()
  await expect.poll(() => calls.refused.length).toBe(1)
  await send(page, editor)
  await typed.waitFor({ state: 'hidden' })
  line.fast()
  await page.getByText('está de nuevo en su sitio').waitFor()
  await editor.open!(page)
  expect(await typed.inputValue()).toBe('Primera')
})

/** Fills in and sends the form, and returns the id of what was created or changed. */
async function save(page: Page, editor: Editor, text: string): Promise<string> {
  await fillIn(page, editor, text)
  await send(page, editor)
  return saved(page, editor, text)
}

async function saved(page: Page, { answer }: Editor, text: string): Promise<string> {
  // Some names are sent in capitals.
  const written = () => calls.done.findLast(({ args }) => args.toLowerCase().includes(text.toLowerCase()))
  await expect.poll(written).toBeDefined()
  if (answer) await press(page, answer)
  await page.locator('form[aria-busy=true]').waitFor({ state: 'detached' })
  return written()!.id
}

/** Corrects a text several times before it is sent. Each form starts with the latest text, and reports no conflict. */
async function correctUnsent(page: Page, editor: Editor, text: string): Promise<void> {
  const { open: begin = async () => {}, field, leave } = editor
  const typed = page.locator(field)
  const texts = [text, next(text, 4), next(text, 5), text]
  line.cut()
  for (const [at, correction] of texts.slice(1).entries()) {
    if (leave && await typed.isVisible()) await press(page, leave)
    if (!await typed.isVisible()) await begin(page)
    await expect.poll(() => typed.inputValue()).toBe(texts[at])
    await typed.fill(correction)
    await send(page, editor)
    await expect.poll(() => onDevice(page, 'calls')).not.toHaveLength(at)
  }
  line.mend()
  await expect.poll(() => onDevice(page, 'calls')).toEqual([])
  expect(await page.getByText('No hemos podido guardar').count()).toBe(0)
  expect(calls.done.findLast(({ args }) => args.includes(text))!.args).toContain(JSON.stringify(text))
}

/** Saves the same field from another device during an edit, or deletes the record. The editor has to say so. */
async function meetOthers(page: Page, editor: Editor, { open, remove }: Shared, id: string): Promise<void> {
  const { by = owner, open: begin = async () => {}, field, text = 'A medias' } = editor
  const [own, theirs] = [next(text, 1), next(text, 2)]
  const typed = page.locator(field)
  if (open) await open(page, text)
  else if (!await typed.isVisible()) await begin(page)
  await typed.fill(own)
  calls.refusing = JSON.stringify(own)
  await send(page, editor)
  await readRefusal(page)
  if (!await typed.isVisible()) await begin(page)
  const { name, args } = calls.refused.at(-1)!
  const others: unknown[] = JSON.parse(args.replaceAll(calls.refusing, JSON.stringify(theirs)))
  calls.refusing = undefined
  calls.done = []
  // Signs in again: with so many devices, the first login was ended long ago.
  await by.signIn(by.email, memberPassword)
  await by.connection.call(name, others, randomId())

  await send(page, editor)
  const question = page.getByText(`«${theirs}»`)
  // The question quotes only texts that people have written.
  expect(new Set((await question.innerText()).match(/«[^»]*»/g))).toEqual(new Set([`«${theirs}»`]))
  await press(page, 'Seguir editando')
  expect(await typed.inputValue()).toBe(own)
  expect(calls.done.filter((done) => done.name === name)).toHaveLength(1)
  if (!remove) {
    await send(page, editor)
    await press(page, 'Guardar los míos')
    await saved(page, editor, own)
    return
  }

  await remove(id)
  await page.getByText(/Se ha eliminado .* en otro dispositivo/).first().waitFor()
  await press(page, 'Seguir editando')
  expect(await typed.inputValue()).toBe(own)
  await save(page, editor, own)
}

/** Fields that tell when and by which call something was changed, or what the server counts by itself. */
const marks = new Set([
  'updatedAt', 'updateAt', 'version', 'lastActivity', 'lastCalEventCompleted', 'numberOfClients',
])

/** Returns all records that editors create, without `marks`. */
async function records(): Promise<unknown> {
  const { calEvents, calEventsProf, workouts, programs, videoSessions, addons, clients, professionals } = db
  const isThere = { removed: not(true) }
  const all = await Promise.all([
    calEvents.find(isThere), calEventsProf.find(isThere), workouts.find(isThere), programs.find(isThere),
    videoSessions.find(isThere), addons.find(isThere), clients.find({}), professionals.find({}),
  ])
  return JSON.parse(JSON.stringify(all, (name, value: unknown) => (marks.has(name) ? undefined : value)))
}

/** Creates a record offline and deletes it again. It must not come back, and nothing else may change. */
async function removeUnsent(page: Page, editor: Editor, remove: NonNullable<Editor['remove']>): Promise<void> {
  const { open: begin = async () => {}, text = 'A medias' } = editor
  const unsent = next(text, 3)
  const before = await records()
  line.cut()
  await begin(page)
  await fillIn(page, editor, unsent)
  await send(page, editor)
  await expect.poll(() => onDevice(page, 'calls')).not.toEqual([])
  await remove(page, unsent)
  line.mend()
  await expect.poll(() => onDevice(page, 'calls')).toEqual([])
  expect(await records()).toEqual(before)
}

/** Returns all values in the field's form, except times of day. */
const valuesIn = (field: Locator) => field.evaluate((control: HTMLInputElement) =>
  [...control.form!.elements].flatMap((each) => {
    if (!('value' in each) || each instanceof HTMLButtonElement || each.getAttribute('type') === 'time') return []
    return ['checked' in each && each.checked ? `${each.value} ✓` : each.value]
  }))

/** Opens the editor again after a save, and then on a reloaded page. Both have to show the same values. */
async function openAnew(page: Page, { path, open: begin = async () => {}, field }: Editor) {
  const typed = page.locator(field)
  if (!await typed.isVisible()) await begin(page)
  const again = await valuesIn(typed)
  await page.goto(path)
  await begin(page)
  return { again, fresh: () => valuesIn(typed) }
}
