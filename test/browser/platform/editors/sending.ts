import type { Locator, Page } from 'playwright-core'
import { Refusal } from '@/both/platform/caller'
import { changedMeanwhile } from '@/both/platform/versions'
import { methods } from '@/server/declarations'
import type { Method } from '@/server/platform/declare'
import { startLine } from '../../../line'
import { unique } from '../../../server/support'
import { button, press, takeAway } from '../../gestures'
import { besideApp, lineFaults, openAs } from '../../support'
import { type Editor, team } from './table'

/** Fills the table's editors and sends them, over a line that can be cut, to a server that can refuse them. */

const { owner, server } = team

const reason = 'Hoy no se puede.'
/** What the page says of a change that waits for a connection. */
export const salvaged = 'está a salvo en este dispositivo'

interface Call {
  name: string
  args: string
  /** The id of what it makes, unless it answers with another. */
  id: string
}

export const calls = {
  /** Refuses those that carry this text, an empty one all: a page makes others by itself. */
  refusing: undefined as string | undefined,
  refused: [] as Call[],
  /** The calls that the server has carried out. */
  done: [] as Call[],
}
for (const [name, method] of Object.entries<Method>(methods)) {
  // A page sends it by itself, with ids in which any short text may stand.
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
 * After two seconds a screen goes on without its answer. Here it does so only without a line: on a busy machine nobody
 * would be asked what an answer in time asks.
 */
function waitForAnswers(): void {
  const { setTimeout } = window
  window.setTimeout = ((work: TimerHandler, time?: number, ...given: unknown[]) =>
    setTimeout(work, time === 2000 ? 1_000_000 : time, ...given)) as typeof setTimeout
}

/** With the page of another server, if one is given. */
export async function openEditor({ by = owner, path }: Editor, pages?: string): Promise<Page> {
  const page = await openAs(by, { address, width: 1280, expected, path: besideApp })
  await page.context().addInitScript(waitForAnswers)
  if (pages) await takePageFrom(page, pages)
  await page.goto(path)
  return page
}

async function takePageFrom(page: Page, pages: string): Promise<void> {
  const isOfPage = ({ origin, pathname }: URL) => origin === address && !/^\/(api|files|socket)\b/.test(pathname)
  // Of such a page the browser does not know that it comes from this machine.
  await page.context().grantPermissions(['local-network-access'])
  await page.route(isOfPage, (route) =>
    route.fetch({ url: route.request().url().replace(address, pages) })
      .then((response) => route.fulfill({ response }))
      // The page may have ended meanwhile.
      .catch(() => {}))
}

/** Another text of the same kind. */
export const next = (text: string, by: number) =>
  (/\d$/.test(text) ? text.slice(0, -1) + (Number(text.at(-1)) + by) % 10 : text + by)

const picture = 'public/img/tansformation5_2.jpg'
const samples: Record<string, () => string> = {
  date: () => '2021-03-05',
  time: () => '10:00',
  email: () => `${unique('ana')}@example.com`,
  url: () => 'https://youtu.be/dQw4w9WgXcQ',
}

/** Enters the text, and whatever else the form asks for, also on account of another answer. */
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

/** Presses the button that sends the field's form, which may stand in a bar of the screen. */
async function save(field: Locator): Promise<void> {
  const button = await field.evaluateHandle((control: HTMLInputElement) =>
    [...control.form!.elements].findLast((each) =>
      each instanceof HTMLButtonElement && each.type === 'submit' && each.checkVisibility()) as HTMLButtonElement)
  await button.click()
}

/**
 * The refusal is told, in the form or by an alert that is to be answered. It is gone before the next, and so is what
 * the page has said of a change that waited.
 */
export async function readRefusal(page: Page): Promise<void> {
  await page.getByText(reason).first().waitFor()
  await page.getByText(salvaged).waitFor({ state: 'hidden' })
  await takeAway(page, reason)
  for (const name of ['OK', 'No, atras']) if (await button(page, name).isVisible()) await press(page, name)
}
