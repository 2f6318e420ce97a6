import { afterEach, expect, it, vi } from 'vitest'
import { toast, toasts, toastSuccess } from '@/client/platform/dialogs/toasts'

afterEach(() => void vi.useRealTimers())

it('the same toast does not pile up, and an error goes when something has gone well since', () => {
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
