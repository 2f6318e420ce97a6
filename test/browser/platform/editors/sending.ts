import type { Locator, Page } from 'playwright-core'
import { Refusal } from '@/both/platform/caller'
import { changedMeanwhile } from '@/both/platform/versions'
import { methods } from '@/server/declarations'
import type { Method } from '@/server/platform/declare'
import { startLine } from '../../../line'
import { unique } from '../../../server/support'
import { button, closeMessages, press } from '../../gestures'
import { besideApp, lineFaults, openAs } from '../../support'
import { type Editor, team } from './table'

/** Fills in and sends the editors of the table, with a connection that can be cut and a server that can refuse. */

const { owner, server } = team

const reason = 'Hoy no se puede.'
/** The message about a change that waits for a connection. */
export const salvaged = 'está a salvo en este dispositivo'

interface Call {
  name: string
  args: string
  /** The id of what the call creates, unless its answer is another id. */
  id: string
}

export const calls = {
  /** Refuses calls that contain this text, or all if it is empty. A page makes other calls by itself. */
  refusing: undefined as string | undefined,
  refused: [] as Call[],
  /** The calls that the server has carried out. */
  done: [] as Call[],
}
for (const [name, method] of Object.entries<Method>(methods)) {
  // Neither refused nor recorded. Pages make this call by themselves, with ids that may contain any short text.
  if (name === 'registerActivityInApp') continue
  const { run } = method
  method.run = async (context, ...given) => {
    const call = { name, args: JSON.stringify(given), id: context.version }
    if (calls.refusing !== undefined && method.who !== 'anyone' && call.args.includes(calls.refusing)) {
      calls.refused.push(call)
      throw new Refusal(reason)
    }
    const answer = await run(context, ...given)
    calls.done.push(typeof answer === 'string' ? { ...call, id: answer } : call)
    return answer
  }
}

export const line = await startLine(Number(new URL(server.address).port))
const address = `http://localhost:${line.port}`

const expected = new RegExp([lineFaults.source, reason, changedMeanwhile].join('|'))

/**
 * Makes a screen wait for its answer while there is a connection. Usually it goes on after two seconds, and on a busy
 * machine it would then miss the questions that an answer leads to.
 */
function waitForAnswers(): void {
  const { setTimeout } = window
  window.setTimeout = ((work: TimerHandler, time?: number, ...given: unknown[]) =>
    setTimeout(work, time === 2000 ? 1_000_000 : time, ...given)) as typeof setTimeout
}

/** Opens the editor's page, with the files of another server if `pages` is given. */
export async function openEditor({ by = owner, path }: Editor, pages?: string): Promise<Page> {
  const page = await openAs(by, { address, width: 1280, expected, path: besideApp })
  await page.context().addInitScript(waitForAnswers)
  if (pages) await takePageFrom(page, pages)
  await page.goto(path)
  return page
}

async function takePageFrom(page: Page, pages: string): Promise<void> {
  const isOfPage = ({ origin, pathname }: URL) => origin === address && !/^\/(api|files|socket)\b/.test(pathname)
  // The browser cannot know that such a page comes from this machine, so it needs this permission.
  await page.context().grantPermissions(['local-network-access'])
  await page.route(isOfPage, (route) =>
    route.fetch({ url: route.request().url().replace(address, pages) })
      .then((response) => route.fulfill({ response }))
      // The page may have ended meanwhile.
      .catch(() => {}))
}

/** Returns another text of the same kind. */
export const next = (text: string, by: number) =>
  (/\d$/.test(text) ? text.slice(0, -1) + (Number(text.at(-1)) + by) % 10 : text + by)

const picture = 'public/img/tansformation5_2.jpg'
const samples: Record<string, () => string> = {
  date: () => '2021-03-05',
  time: () => '10:00',
  email: () => `${unique('ana')}@example.com`,
  url: () => 'https://youtu.be/dQw4w9WgXcQ',
}

/** Enters the text, and fills in all required fields, including those that appear because of another answer. */
export async function fillIn(page: Page, editor: Editor, text: string): Promise<void> {
  const typed = page.locator(editor.field)
  await typed.fill(text)
  const fields = typed.locator('xpath=ancestor::form').locator('[aria-required=true]:visible')
  for (let index = 0; index < await fields.count(); index++) {
    const field = fields.nth(index)
    const kind = await field.evaluate((control) => control.getAttribute('type') ?? control.tagName)
    if (kind === 'DIV') await field.getByRole('radio').first().check()
    else if (kind === 'file') await field.setInputFiles(picture)
    else if (await field.inputValue()) continue
    else if (kind === 'SELECT') await field.selectOption({ index: 1 })
    else await field.fill(samples[kind]?.() ?? '12')
  }
  await editor.complete?.(page)
}

export async function send(page: Page, editor: Editor): Promise<void> {
  if (editor.send) await editor.send(page)
  else await save(page.locator(editor.field))
}

/** Presses the submit button of the field's form, which may be in a bar of the screen. */
async function save(field: Locator): Promise<void> {
  const button = await field.evaluateHandle((control: HTMLInputElement) =>
    [...control.form!.elements].findLast((each) =>
      each instanceof HTMLButtonElement && each.type === 'submit' && each.checkVisibility()) as HTMLButtonElement)
  await button.click()
}

/**
 * Waits until the refusal is shown, in the form or in an alert, and closes it. The message about a waiting change has
 * to disappear too, so that the next one is seen.
 */
export async function readRefusal(page: Page): Promise<void> {
  await page.getByText(reason).first().waitFor()
  await page.getByText(salvaged).waitFor({ state: 'hidden' })
  await closeMessages(page, reason)
  for (const name of ['OK', 'No, atras']) if (await button(page, name).isVisible()) await press(page, name)
}
