import type { Instant } from './types'

/** Types that the records of clients and trainers share. */

export type Role = 'professional' | 'collaborator' | 'client'

export type ServiceMode = 'remote' | 'presential' | 'hybrid'

/** Percentages of the planned tasks that were completed. */
export interface Compliance {
  day: number
  week: number
  month: number
}

/** The compliance of new people: nothing was planned yet, so nothing was missed. */
export const nothingMissed: Compliance = { day: 100, week: 100, month: 100 }

/** Marks of something new, shown as dots in the navigation bars. */
export interface Notifications {
  chat?: boolean
  task?: boolean
}

export interface Consents {
  terms: true
  communications?: true
  updateDate: Instant
}
