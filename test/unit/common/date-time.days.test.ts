import { afterEach, describe, expect, it, vi } from 'vitest'
import * as helpers from '@/imports/startup/client/helpers/template/date-time'

afterEach(() => { vi.useRealTimers() })

const friday = new Date(2021, 2, 5, 18, 30)

describe('Dates', () => {
  it.each([
    ['formatDate3', '05/03/2021'],
    ['formatDate4', '05/03'],
    ['formatDateTime', '05-03-2021 18:30'],
    ['formatHour', '18:30'],
    ['formatDay', '5'],
    ['formatTextMonth', '05 Marzo'],
    ['formatTextMonthWithTime', '05 Marzo 18:30'],
    ['formatTextOnlyMonth', 'Marzo'],
    ['formatTextMonth2', 'Viernes 5 Marzo'],
    ['formatDateFullString', 'Viernes 5 Marzo 2021'],
    ['orderFormatDate', '20210305'],
  ] as const)('%s writes a date in local time, however the date is given', (helper, text) => {
    expect([friday, friday.getTime(), friday.toISOString()].map(helpers[helper])).toEqual([text, text, text])
  })

  it.each([
    [helpers.formatDate, '05-03-2021'],
    [helpers.formatTextMonthYear, '05 Marzo 2021'],
  ])('A day that is stored as midnight UTC is the same day in every time zone: %#', (format, text) => {
    expect(format('2021-03-05T00:00:00.000Z')).toBe(text)
    expect(format('2021-03-05')).toBe(text)
  })

  it('Dates of the payment service are read as seconds', () => {
    const seconds = friday.getTime() / 1000
    expect(helpers.formatTextMonthFromTimestamp(seconds)).toBe('05 Marzo')
    expect(helpers.formatDateTimeFromTimestamp(seconds)).toBe('05-03-2021 18:30')
  })

  it('A missing date is written as today, and an invalid one as nothing', () => {
    vi.useFakeTimers({ now: friday })
    expect([undefined, null, 'mañana'].map(helpers.formatDate3)).toEqual(['05/03/2021', '05/03/2021', ''])
    expect(helpers.orderFormatDate(undefined)).toBe('')
  })

  it.each([
    ['a moment ago', new Date(2021, 2, 5, 18, 29), false],
    ['the first moment of today', new Date(2021, 2, 5), false],
    ['today as text', '2021-03-05', false],
    ['the last moment of yesterday', new Date(2021, 2, 4, 23, 59, 59, 999), true],
    ['yesterday as text', '2021-03-04', true],
  ])('isPastDate is true only for days before today: %s', (_when, date, isPast) => {
    vi.useFakeTimers({ now: friday })
    expect(helpers.isPastDate(date)).toBe(isPast)
  })
})

it.each([[90, '1h 30min'], [45, '0h 45min'], [600, '10h 0min'], [-1, '-1h -1min']])(
  'A duration of %i minutes is written as %s', (minutes, text) => expect(helpers.getDurationString(minutes)).toBe(text),
)
