import { beforeEach, expect, test, vi } from 'vitest'
import type { KeptCall } from '@/client/platform/connection/outbox'
import { crash, onDevice } from '../../gestures'
import { calls, fillIn, line, openEditor, readRefusal, salvaged, send } from './sending'
import { editors } from './table'

/** Whatever becomes of what somebody has sent, he is told, and it is either on the server or where he typed it. */

beforeEach(() => {
  calls.refusing = undefined
  line.mend()
})

test.each(editors.filter(({ send }) => send !== false))('$file', async (editor) => {
  const { path, open: begin = async () => {}, field, text = 'A medias', waits } = editor
  const page = await openEditor(editor)
  await begin(page)
  await fillIn(page, editor, text)
  const typed = page.locator(field)
  // Names are kept in capitals.
  const holdsText = (value: unknown) => expect(JSON.stringify(value).toLowerCase()).toContain(text.toLowerCase())
  const seeTyped = async () => {
    if (!await typed.isVisible()) await begin(page)
    holdsText(await typed.inputValue())
  }

  calls.refusing = ''
  await send(page, editor)
  await readRefusal(page)
  await seeTyped()
  expect(await page.getByText('éxito').count()).toBe(0)

  async function sendInVain(): Promise<void> {
    line.cut()
    await send(page, editor)
    if (waits) {
      // Else it would tell so after three seconds.
      await page.evaluate(() => dispatchEvent(new Event('offline')))
      await page.getByText('Sin conexión').waitFor()
      // What was typed reaches the device a moment later.
      await vi.waitFor(async () => holdsText([await onDevice(page, 'calls'), await onDevice(page, 'drafts')]), 60_000)
    } else {
      // The call holds it now.
      await expect.poll(() => onDevice(page, 'drafts')).toEqual([])
    }
    await expect.poll(() => page.evaluate(() => document.body.inert)).toBe(false)
  }
  if (!waits) {
    await sendInVain()
    await page.getByText(salvaged).waitFor()
    line.mend()
    await page.getByText('está de nuevo en su sitio').waitFor()
    await seeTyped()
  }

  // What the page adds by itself comes to an end too.
  await expect.poll(() => onDevice(page, 'calls')).toEqual([])
  calls.refusing = undefined
  calls.done = []
  const isInDialog = await typed.evaluate((control) => !!control.closest('[role=dialog]'))
  await sendInVain()
  if (isInDialog && !waits) await typed.waitFor({ state: 'hidden' })
  // First the drafts: one goes when its call is there.
  const drafts = await onDevice(page, 'drafts')
  const kept = (await onDevice<KeptCall>(page, 'calls')).map(([, call]) => call)
  holdsText([kept.map(({ from }) => from), waits && drafts])
  await crash(page)

  line.mend()
  const again = await page.context().newPage()
  await again.goto(path)
  await expect.poll(() => onDevice(again, 'calls')).toEqual([])
  const names = kept.map(({ name }) => name)
  expect(calls.done.map(({ name }) => name).filter((name) => names.includes(name)).sort()).toEqual(names.sort())
  if (!waits) expect(await onDevice(again, 'drafts')).toEqual([])
})
