import type { Locator, Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { Refusal } from '@/both/platform/caller'
import type { KeptCall } from '@/client/platform/connection/outbox'
import { randomId } from '@/client/platform/randomId'
import { methods } from '@/server/declarations'
import type { Method } from '@/server/platform/declare'
import { startLine } from '../../../line'
import { memberPassword } from '../../../server/support'
import { button, crash, onDevice, press } from '../../gestures'
import { lineFaults, openAs } from '../../support'
import { type Editor, editors, team } from './table'

/** Whatever becomes of what somebody has sent, he is told, and it is either on the server or where he typed it. */

const { owner, server } = team

const reason = 'Hoy no se puede.'
let isRefusing = false
/** The calls that the server has carried out. */
let done: string[] = []
/** Only calls that carry this text are refused: a page makes others by itself. */
let refusedText = ''
let refused = { name: '', args: '' }
for (const [name, method] of Object.entries<Method>(methods)) {
  const { run } = method
  method.run = async (...given) => {
    const args = JSON.stringify(given.slice(1))
    if (isRefusing && method.who !== 'anyone' && args.includes(refusedText)) {
      refused = { name, args }
      throw new Refusal(reason)
    }
    const answer = await run(...given)
    done.push(name)
    return answer
  }
}

const line = await startLine(Number(new URL(server.address).port))
const address = `http://localhost:${line.port}`

const picture = 'public/img/tansformation5_2.jpg'
const samples: Record<string, string> = {
  date: '2021-03-05', time: '10:00', email: 'ana@example.com', url: 'https://youtu.be/dQw4w9WgXcQ',
}

/** Whatever else the form asks for, also on account of another answer. */
async function complete(form: Locator): Promise<void> {
  const fields = form.locator('[aria-required=true]:visible')
  for (let index = 0; index < await fields.count(); index++) {
    const field = fields.nth(index)
    const kind = await field.evaluate((control) => control.getAttribute('type') ?? control.tagName)
    if (kind === 'SELECT') await field.selectOption({ index: 1 })
    else if (kind === 'DIV') await field.getByRole('radio').first().check()
    else if (kind === 'file') await field.setInputFiles(picture)
    else if (!await field.inputValue()) await field.fill(samples[kind] ?? '12')
  }
}

/** The button that sends the field's form, which may stand in a bar of the screen. */
async function save(field: Locator): Promise<void> {
  const button = await field.evaluateHandle((control: HTMLInputElement) =>
    [...control.form!.elements].findLast((each) =>
      each instanceof HTMLButtonElement && each.type === 'submit' && each.checkVisibility()) as HTMLButtonElement)
  await button.click()
}

beforeEach(async () => {
  isRefusing = false
  refusedText = ''
  await line.mend()
})

const salvaged = 'está a salvo en este dispositivo'

test.each(editors.filter(({ send }) => send !== false))('$file', async (editor) => {
  const { by = owner, path, open: begin = async () => {}, field, text = 'A medias', waits } = editor
  const page = await openAs(by, { address, path, width: 1280, expected: new RegExp(`${lineFaults.source}|${reason}`) })
  await begin(page)
  const typed = page.locator(field)
  await typed.fill(text)
  await complete(typed.locator('xpath=ancestor::form'))
  await editor.complete?.(page)
  const send = () => (editor.send ? editor.send(page) : save(typed))
  // Names are kept in capitals.
  const holdsText = (value: unknown) => expect(JSON.stringify(value).toLowerCase()).toContain(text.toLowerCase())
  const seeTyped = async () => {
    if (!await typed.isVisible()) await begin(page)
    holdsText(await typed.inputValue())
  }

  isRefusing = true
  await send()
  await page.getByText(reason).first().waitFor()
  for (const name of ['OK', 'No, atras']) if (await button(page, name).isVisible()) await press(page, name)
  await seeTyped()
  expect(await page.getByText('éxito').count()).toBe(0)

  async function sendInVain(): Promise<void> {
    await line.cut()
    await send()
    await page.getByText(waits ? 'Sin conexión' : salvaged).waitFor()
    expect(await page.evaluate(() => document.body.inert)).toBe(false)
  }
  if (!waits) {
    await sendInVain()
    await line.mend()
    await page.getByText('está de nuevo en su sitio').waitFor()
    await seeTyped()
  }

  isRefusing = false
  done = []
  const isInDialog = await typed.evaluate((control) => !!control.closest('[role=dialog]'))
  await sendInVain()
  if (isInDialog && !waits) await typed.waitFor({ state: 'hidden' })
  const calls = (await onDevice<KeptCall>(page, 'calls')).map(([, call]) => call)
  holdsText([calls.map(({ from }) => from), waits && await onDevice(page, 'drafts')])
  await crash(page)

  await line.mend()
  const again = await page.context().newPage()
  await again.goto(path)
  await expect.poll(() => onDevice(again, 'calls'), { timeout: 20_000 }).toEqual([])
  const names = calls.map(({ name }) => name)
  expect(done.filter((name) => names.includes(name)).sort()).toEqual(names.sort())
  if (!waits) expect(await onDevice(again, 'drafts')).toEqual([])
  if (editor.isShared) await meetOthers(again, editor)
})

/** Somebody else saves the same field while it is being written: the same call, with another text. */
async function meetOthers(page: Page, editor: Editor): Promise<void> {
  const { by = owner, open: begin = async () => {}, field, text } = editor
  const [own, other] = text ? ['71', '72'] : ['Sin alergias', 'ALERGIA: penicilina']
  const typed = page.locator(field)
  await begin(page)
  await typed.fill(own)
  isRefusing = true
  refusedText = own
  await save(typed)
  await page.getByText(reason).first().waitFor()
  isRefusing = false
  done = []
  const { name, args } = refused
  const others: unknown[] = JSON.parse(args.replaceAll(own, other))
  // Of so many devices the first has been signed out long since.
  await by.signIn(by.email, memberPassword)
  await by.connection.call(name, others, randomId())

  await save(typed)
  await page.getByText(`«${other}»`).waitFor()
  await press(page, 'Seguir editando')
  expect(await typed.inputValue()).toBe(own)
  expect(done.filter((each) => each === name)).toHaveLength(1)
}
