import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { countLate, type KeptCall, outbox } from '@/client/platform/connection/outbox'
import { toast, toasts, toastSuccess } from '@/client/platform/dialogs/toasts'

vi.mock('@/client/platform/device/database', () => ({ kept: async () => new Map(), keep: async () => true }))
const page = Object.assign(new EventTarget(), { hidden: false })
vi.stubGlobal('document', page)
afterEach(() => void vi.useRealTimers())

it('A repeated toast is shown once, and an error disappears after a later success', () => {
  vi.useFakeTimers()
  const texts = () => toasts.value.map(({ text }) => text)
  for (let times = 0; times < 3; times++) {
    toast('Sin permiso', { kind: 'error' })
    vi.advanceTimersByTime(3000)
  }
  toast('Link copiado')
  expect(texts()).toEqual(['Sin permiso', 'Link copiado'])
  toastSuccess('Guardado')
  expect(texts()).toEqual(['Link copiado', 'Guardado'])
  vi.runAllTimers()
  expect(texts()).toEqual([])
})

it('A toast that appears while the phone is in a pocket stays until it can be read', () => {
  vi.useFakeTimers()
  page.hidden = true
  toast('Esta sesión ya no existe.', { kind: 'error' })
  vi.advanceTimersByTime(600_000)
  page.hidden = false
  page.dispatchEvent(new Event('visibilitychange'))
  vi.advanceTimersByTime(3000)
  expect(toasts.value).toHaveLength(1)
  vi.runAllTimers()
  expect(toasts.value).toEqual([])
})

it('The toast for a pending change is not removed with the one before it, whose change has arrived', async () => {
  vi.useFakeTimers()
  const change = (seed: string) => countLate({ seed } as KeptCall)
  const waits = () => toasts.value.length > 0
  change('first')
  toastSuccess('Guardado')
  outbox.ended('first', false)
  await nextTick()
  change('second')
  toastSuccess('Guardado')
  vi.advanceTimersByTime(2000)
  expect(waits()).toBe(true)
  outbox.ended('second', false)
  await nextTick()
  vi.advanceTimersByTime(2000)
  expect(waits()).toBe(false)
})
