import dayjs from 'dayjs'
import type { Instant } from '@/collections/types'
import { getArrayDatesRepetition } from '../calendar/calendar'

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
