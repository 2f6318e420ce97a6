import type { CardioGoal } from './calEvents'
import type { LibraryItem } from './library'
import type { SessionOutline } from './sessions'
import type { Instant } from './types'
import type { WorkoutCopy } from './workouts'

export interface Program extends LibraryItem {
  description: string
  weeksCounter: number
  program: { weeks: ProgramWeek[] }
}

export interface ProgramWeek {
  /** From 1. */
  weekNumber: number
  /** Always seven. */
  weekDays: ProgramDay[]
}

export interface ProgramDay {
  /** From 1, counted over the whole program. */
  dayNumber: number
  dayTasks: ProgramTask[]
}

export type ProgramTask = { id: string; title: string } & (
  | { type: 'workout'; workout: WorkoutCopy }
  | { type: 'bodyStats' | 'bodyPhoto' }
  | ({ type: 'cardio' } & CardioGoal)
  | { type: 'liveSession'; session: ProgramTaskSession }
)

interface ProgramTaskSession extends SessionOutline {
  /** The time as "HH:mm". The day follows from the assignment. */
  date: string
  owner: string
  removed: boolean
  /** Stored with this spelling. */
  createtAt: Instant
  updatedAt: Instant
}
