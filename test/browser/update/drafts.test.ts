import { afterAll, beforeEach, expect, test } from 'vitest'
import type { KeptCall } from '@/client/platform/connection/outbox'
import { lastRelease } from '../../lastRelease'
import { startTestServer } from '../../server/support'
import { crash, keptDraft, onDevice } from '../gestures'
import { calls, fillIn, line, next, openEditor, salvaged, send } from '../platform/editors/sending'
import { editors } from '../platform/editors/table'

/** Tests an update from the last release: typed text is in its form afterwards, and pending calls are sent. */

const former = await startTestServer({ page: lastRelease().page })
afterAll(former.close)
beforeEach(() => line.mend())

test.each(editors)('Text typed in $file before an update is restored, and its calls are sent', async (editor) => {
  const { path, open: begin = async () => {}, field, text = 'A medias', waits, isOnce } = editor
  const page = await openEditor(editor, former.address)
  const typed = page.locator(field)
  await begin(page)
  const isSent = editor.send !== false && !waits && !isOnce
  if (isSent) {
    await fillIn(page, editor, text)
    line.cut()
    await send(page, editor)
    await page.getByText(salvaged).waitFor()
    if (!await typed.isVisible()) await begin(page)
  }
  const unsent = next(text, 1)
  await typed.fill(unsent)
  await keptDraft(page, unsent)
  const sent = (await onDevice<KeptCall>(page, 'calls')).map(([, { name }]) => name)
  expect(sent.length > 0).toBe(isSent)
  await crash(page)

  calls.done = []
  line.mend()
  const again = await page.context().newPage()
  await again.goto(path)
  await expect.poll(() => onDevice(again, 'calls')).toEqual([])
  expect(calls.done.map(({ name }) => name)).toEqual(expect.arrayContaining(sent))
  await begin(again)
  await again.getByText('Aquí tienes lo que dejaste sin guardar.').waitFor()
  expect(await again.locator(field).inputValue()).toBe(unsent)
})
