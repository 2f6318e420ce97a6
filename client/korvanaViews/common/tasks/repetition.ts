import dayjs from 'dayjs'
import { dayOf, startOf } from '@/both/agenda/times'
import type { Instant } from '@/collections/types'
import { getArrayDatesRepetition } from '../calendar/calendar'
import { dayText } from '../calendar/days'

/** The values of `repeatTask`. The counts are missing while their fields are empty. */
export interface Repetition {
  repeats: boolean
  /** True for the marked weekdays, from Sunday. */
  weekDaysToRepeat: boolean[]
  forWeeks?: number
  eachWeeks?: number
}

export const noRepetition = (): Repetition => ({ repeats: false, weekDaysToRepeat: [], forWeeks: 1, eachWeeks: 1 })

/** Returns a repetition on the weekday of `day`. If that is empty, no weekday is marked. */
export function weeklyFrom(day: string): Repetition {
  const weekDaysToRepeat = Array.from({ length: 7 }, (_, weekday) => weekday === dayjs(day).day())
  return { ...noRepetition(), repeats: true, weekDaysToRepeat }
}

/** Returns the dates on which a task repeats after the first one, at the same time of day. */
export function furtherDates(repetition: Repetition, start: Instant): Instant[] {
  const { repeats, weekDaysToRepeat, forWeeks = 1, eachWeeks = 1 } = repetition
  return repeats ? getArrayDatesRepetition(eachWeeks, forWeeks, weekDaysToRepeat, start).slice(1) : []
}

/** A day and a time: "YYYY-MM-DD" and "HH:mm". */
export interface When {
  date: string
  time: string
}

/** Returns the dates after the first one, each at the typed time, even if summer time skips it on the first day. */
export const repetitionsOf = ({ date, time }: When, repetition: Repetition): { day: Instant; date: Instant }[] =>
  furtherDates(repetition, dayOf(date)).map(dayText).map((day) => ({ day: dayOf(day), date: startOf(day, time) }))
