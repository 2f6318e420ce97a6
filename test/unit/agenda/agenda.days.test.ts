import { expect, it } from 'vitest'
import { dayOf, startOf } from '@/both/agenda/times'
import { repetitionsOf, weeklyFrom } from '@/client/korvanaViews/common/tasks/repetition'
import {
  entryOf, eventDraftOf, sessionPlanOf, timesOf,
} from '@/client/korvanaViews/loggedIn/professional/agenda/editors/drafts'
import {
  byDay, createEventSource, itemsOf, weekFrom, wholeDaysOf,
} from '@/client/korvanaViews/loggedIn/professional/agenda/items'
import type { CalEventProf } from '@/collections/calEvents'
import type { LiveSession } from '@/collections/sessions'

const common = (_id: string, date: string) =>
  ({ _id, title: _id, details: '', date, duration: 60, owner: 'laura', team: 'laura', removed: false })
const event = (id: string, date: string, more?: Partial<CalEventProf>): CalEventProf =>
  ({ ...common(id, date), visibilityPublic: true, createtAt: date, updatedAt: date, ...more })
const session = (id: string, date: string, more?: Partial<LiveSession>): LiveSession => ({
  ...common(id, date), day: date, timeZone: 'UTC', sessionType: 'online', joinURL: '', participants: [],
  public: false, limit: 0, tags: 'public', createdAt: date, ...more,
})

// Sundays, each with the next one. The clocks go forward on the first in New York, and two weeks later in Madrid.
const sundays = [['2027-03-14', '2027-03-21'], ['2027-03-28', '2027-04-04']] as const

it.each(sundays)('The agenda from %s on lists exactly one week, by local days', (first, next) => {
  const items = itemsOf(
    [
      session('gone', startOf(first, '00:10')),
      session('late', startOf(first, '23:30')),
      session('last', startOf(next, '00:14')),
      session('beyond', startOf(next, '00:15')),
      session('removed', startOf(first, '12:00'), { removed: true }),
    ],
    [event('beside', startOf(first, '23:30')), event('early', startOf(first, '00:30'))],
  )
  const days = byDay(items, weekFrom(startOf(first, '00:15')))
  expect(days.map(({ dateGroup, eventsOfDateGroup }) => [dateGroup, ...eventsOfDateGroup.map(({ _id }) => _id)]))
    .toEqual([[dayOf(first), 'early', 'late', 'beside'], [dayOf(next), 'last']])
})

it.each(sundays)('Repetitions from %s on keep the typed hour, even if the first day skips it', (date, next) => {
  expect(repetitionsOf({ date, time: '02:30' }, { ...weeklyFrom(date), forWeeks: 2 }))
    .toEqual([{ day: dayOf(next), date: startOf(next, '02:30') }])
})

it('On a phone, each day of the calendar has one mark for each kind of event, that of the newest', () => {
  const items = itemsOf(
    [
      session('new', startOf('2027-03-30', '00:30'), { createdAt: dayOf('2028-01-01') }),
      session('old', startOf('2027-03-30', '23:30')),
      session('april', startOf('2027-04-30', '10:00')),
    ],
    [event('own', startOf('2027-03-30', '10:00'))],
  )
  expect(createEventSource(items, true).map(({ eventoID }) => eventoID).sort()).toEqual(['april', 'new', 'own'])
})

it('Whole-day events with the same title are listed once, with those of their days that are shown', () => {
  const closed = (date: string) => event('Cerrado', dayOf(date), { duration: -1 })
  const items = itemsOf([], [
    ...['2027-03-28', '2027-03-30', '2027-03-31', '2027-03-31', '2027-04-01', '2027-04-04'].map(closed),
    event('Reunión', startOf('2027-03-30', '10:00')),
  ])
  expect([...wholeDaysOf(items, weekFrom(dayOf('2027-03-28')))]).toEqual([['Cerrado', '28, 30–1']])
})

// Hours that come twice: the second 2:30 in Madrid, and the second 1:30 in New York.
it.each(['2026-10-25T01:30:00.000Z', '2026-11-01T06:30:00.000Z'])('An edit keeps the start %s', (date) => {
  const abroad = session('abroad', date, { day: `${date.slice(0, 10)}T00:00:00.000Z` })
  const plan = sessionPlanOf(abroad)
  expect(timesOf(plan, abroad)).toEqual({ date, day: abroad.day })
  expect(timesOf({ ...plan, time: '18:00' }, abroad))
    .toEqual({ date: startOf(plan.date, '18:00'), day: dayOf(plan.date) })

  const closed = event('closed', date, { duration: -1 })
  expect(entryOf(eventDraftOf(closed), closed)).toMatchObject({ date, duration: -1 })
  expect(entryOf({ ...eventDraftOf(closed), duration: '01:30' }, closed).duration).toBe(90)
})
