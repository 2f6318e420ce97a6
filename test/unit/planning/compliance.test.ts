import { expect, it } from 'vitest'
import type { CalEvent } from '@/collections/calEvents'
import { complianceOf } from '@/server/planning/shared/compliance'

const at = '2026-03-18T17:00:00.000Z'
const task = (date: string, completed: boolean, type: CalEvent['type'] = 'workout') => ({ date, completed, type })

it('Compliance counts the tasks of today, of 7 and of 30 days, whatever time zone they were planned in', () => {
  expect(complianceOf([], at)).toEqual({ day: 100, week: 100, month: 100 })
  const madrid = 'T23:00:00.000Z'
  const mexico = 'T06:00:00.000Z'
  for (const [today, yesterday, tomorrow, midnight] of [
    ['2026-03-17', '2026-03-16', '2026-03-18', madrid],
    ['2026-03-18', '2026-03-17', '2026-03-19', mexico],
  ]) {
    const tasks = [
      task(`${tomorrow}${midnight}`, false),
      task(`${today}${midnight}`, true),
      task(`${today}${midnight}`, false),
      task(`${yesterday}${midnight}`, false),
      task(`2026-03-13${midnight}`, true),
      task(`2026-02-20${midnight}`, true),
      task(`2026-02-01${midnight}`, false),
    ]
    expect(complianceOf(tasks, at), midnight).toEqual({ day: 50, week: 67, month: 75 })
  }
})

it('Compliance counts a live session only once it is completed', () => {
  const [today, yesterday] = ['2026-03-17T23:00:00.000Z', '2026-03-16T23:00:00.000Z']
  const session = (date: string, completed: boolean) => task(date, completed, 'liveSession')
  const missed = [session(today, false), session(yesterday, false)]
  expect(complianceOf(missed, at)).toEqual({ day: 100, week: 100, month: 100 })
  expect(complianceOf([...missed, task(yesterday, false), session(yesterday, true)], at))
    .toEqual({ day: 100, week: 50, month: 50 })
})

it('While a weekly task is open today, compliance counts the one of last week instead', () => {
  const weekly = (isDone: boolean) =>
    complianceOf([task('2026-03-10T23:00:00.000Z', false), task('2026-03-17T23:00:00.000Z', isDone)], at).week
  expect([weekly(false), weekly(true)]).toEqual([0, 100])
})
