import { expect, it } from 'vitest'
import { expiryOf, isUsedUp, sessionsLeft, usedShare } from '@/client/korvanaViews/common/vouchers/sessionVouchers'

it('Sessions of a voucher are counted as numbers, although their total is stored as text', () => {
  const pack = (consumedSessions: number) => ({ sessions: '10', consumedSessions })
  expect([0, 3, 10].map((used) => sessionsLeft(pack(used)))).toEqual([10, 7, 0])
  expect([9, 10].map((used) => isUsedUp(pack(used)))).toEqual([false, true])
  expect([0, 3, 10].map((used) => usedShare(pack(used)))).toEqual([0, 30, 100])
})

it('A voucher expires on the day after its last one, in every time zone', () => {
  const voucher = { expirationDate: '2024-03-10' }
  expect(expiryOf(voucher, '2024-03-10')).toEqual({ text: 'Caducidad: 10 Marzo 2024', isPast: false })
  expect(expiryOf(voucher, '2024-03-11')).toEqual({ text: 'Caducado el 10 Marzo 2024', isPast: true })
  expect(expiryOf({ expirationDate: '' }, '2024-03-10')).toEqual({ text: 'Sin caducidad', isPast: false })
})
