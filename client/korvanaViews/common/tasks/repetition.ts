import dayjs from 'dayjs'
import { dayOf, startOf } from '@/both/agenda/times'
import type { Instant } from '@/collections/types'
import { getArrayDatesRepetition } from '../calendar/calendar'
import { dayText } from '../calendar/days'

/** What is chosen in the repeat picker. The counts are missing while their fields are empty. */
export interface Repetition {
  repeats: boolean
  /** By weekday, from Sunday. */
  weekDaysToRepeat: boolean[]
  forWeeks?: number
  eachWeeks?: number
}

export const noRepetition = (): Repetition => ({ repeats: false, weekDaysToRepeat: [], forWeeks: 1, eachWeeks: 1 })

/** A repetition begins with the weekday of the task's day, if there is one. */
export function weeklyFrom(day: string): Repetition {
  const weekDaysToRepeat = Array.from({ length: 7 }, (_, weekday) => weekday === dayjs(day).day())
  return { ...noRepetition(), repeats: true, weekDaysToRepeat }
}

/** The dates on which a task comes again, at the same time of day. */
export function furtherDates(repetition: Repetition, start: Instant): Instant[] {
  const { repeats, weekDaysToRepeat, forWeeks = 1, eachWeeks = 1 } = repetition
  return repeats ? getArrayDatesRepetition(eachWeeks, forWeeks, weekDaysToRepeat, start).slice(1) : []
}

/** "YYYY-MM-DD" and "HH:mm". */
export interface When {
  date: string
  time: string
}

/** The further dates, each at the typed hour: also when the first day skips that hour for summer time. */
export const repetitionsOf = ({ date, time }: When, repetition: Repetition): { day: Instant; date: Instant }[] =>
  furtherDates(repetition, dayOf(date)).map(dayText).map((day) => ({ day: dayOf(day), date: startOf(day, time) }))
