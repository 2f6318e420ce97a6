import { beforeEach, expect, test, vi } from 'vitest'
import type { KeptCall } from '@/client/platform/connection/outbox'
import { crash, onDevice } from '../../gestures'
import { calls, fillIn, line, openEditor, readRefusal, salvaged, send } from './sending'
import { editors } from './table'

/** Tests that nothing sent is lost: it is either on the server, or back in its form with a message. */

beforeEach(() => {
  calls.refusing = undefined
  line.mend()
})

test.each(editors.filter(({ send }) => send !== false))('Nothing sent from $file is lost', async (editor) => {
  const { path, open: begin = async () => {}, field, text = 'A medias', waits } = editor
  const page = await openEditor(editor)
  await begin(page)
  await fillIn(page, editor, text)
  const typed = page.locator(field)
  // Names are stored in capitals.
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
      // Without this event, the page would notice it only after three seconds.
      await page.evaluate(() => dispatchEvent(new Event('offline')))
      await page.getByText('Sin conexión').first().waitFor()
      // The typed text is stored on the device a moment later.
      await vi.waitFor(async () => holdsText([await onDevice(page, 'calls'), await onDevice(page, 'drafts')]), 60_000)
    } else {
      // The stored call contains the text now, so its draft was deleted.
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

  // Waits for the calls that the page makes by itself too.
  await expect.poll(() => onDevice(page, 'calls')).toEqual([])
  calls.refusing = undefined
  calls.done = []
  const isInDialog = await typed.evaluate((control) => !!control.closest('[role=dialog]'))
  await sendInVain()
  if (isInDialog && !waits) await typed.waitFor({ state: 'hidden' })
  // The drafts are read first, since a draft is deleted once its call is stored.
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
