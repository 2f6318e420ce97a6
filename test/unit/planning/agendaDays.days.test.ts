import { expect, test } from 'vitest'
import { agendaDays, todayBegins } from '@/client/korvanaViews/loggedIn/client/planning/agendaDays'
import type { CalEvent } from '@/collections/calEvents'
import type { LiveSession } from '@/collections/sessions'

/** Returns a task for a day of March, dated at midnight in a zone that is `hoursEast` hours east of this device. */
function planned(_id: string, day: number, hoursEast = 0): CalEvent {
  const date = new Date(2030, 2, day, -hoursEast).toISOString()
  return { _id, date, type: 'bodyStats', clientId: '', title: '', completed: false, removed: false, createdAt: date }
}

const addedLater = (...of: Parameters<typeof planned>): CalEvent =>
  ({ ...planned(...of), createdAt: '2030-04-01T00:00:00.000Z' })

const events = [
  addedLater('tomorrow too', 11), planned('tomorrow', 11),
  planned('here', 10), addedLater('east', 10, 7), planned('west', 10, -7),
  planned('long ago', 1), planned('yesterday, west', 9, -7),
]

test.each([0, 23])('At %s o\'clock the agenda lists each task on its day, wherever it was planned', (hour) => {
  const listed = (mode: 'next' | 'past') =>
    agendaDays(events, mode, todayBegins(new Date(2030, 2, 10, hour, 30)))
      .map(({ day, eventsOfDateGroup }) => [day, ...eventsOfDateGroup.map(({ _id }) => _id)])

  expect(listed('next'))
    .toEqual([['2030-03-10', 'here', 'west', 'east'], ['2030-03-11', 'tomorrow', 'tomorrow too']])
  expect(listed('past')).toEqual([['2030-03-09', 'yesterday, west'], ['2030-03-01', 'long ago']])
})

test('The agenda lists a session on the local day and at the local time of its start, wherever it was planned', () => {
  const session = (_id: string, day: number, hoursEast: number, hour: number): CalEvent => {
    const event = planned(_id, day, hoursEast)
    const payload: LiveSession = {
      _id, title: '', details: '', date: new Date(2030, 2, day, hour - hoursEast).toISOString(), day: event.date,
      duration: 60, timeZone: 'UTC', sessionType: 'online', joinURL: '', participants: [], public: false, limit: 0,
      tags: 'public', owner: '', team: '', removed: false, createdAt: event.date,
    }
    return { ...event, type: 'liveSession', payload }
  }
  const sessions = [
    session('evening', 21, 5, 0), session('early', 21, 7, 6), session('late', 19, -7, 20), session('over', 20, 7, 6),
  ]
  const listed = (mode: 'next' | 'past') =>
    agendaDays(sessions, mode, todayBegins(new Date(2030, 2, 20, 1)))
      .map(({ day, eventsOfDateGroup }) => [day, ...eventsOfDateGroup.map(({ _id }) => _id)])

  expect(listed('next')).toEqual([['2030-03-20', 'late', 'evening', 'early']])
  expect(listed('past')).toEqual([['2030-03-19', 'over']])
})
