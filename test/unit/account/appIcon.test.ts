import { expect, it } from 'vitest'
import { drawAppIcon } from '@/server/account/appIcon'

it('Icons of different studios differ only in their colours, so that thousands of them need little memory', () => {
  const [one, other] = [drawAppIcon('#0b5c46', '#e6ff85'), drawAppIcon('#a159ff', '#ffffff')]
  const [start, end] = [one.indexOf('PLTE'), one.indexOf('IDAT') - 4]
  const colours = [one.subarray(start + 4, start + 7), one.subarray(end - 7, end - 4)]
  expect(colours.map((colour) => colour.toString('hex'))).toEqual(['0b5c46', 'e6ff85'])
  expect([one.subarray(0, start), one.subarray(end)]).toEqual([other.subarray(0, start), other.subarray(end)])
})
