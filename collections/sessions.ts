import type { LibraryItem } from './library'
import type { Document, Instant } from './types'

/** The fields that live sessions and the sessions of a program have in common. */
export interface SessionOutline {
  title: string
  details: string
  /** Minutes. */
  duration: number
  sessionType: 'online' | 'face2face'
  /** The target of `joinURL`: a recorded video of the library, or a meeting. */
  source?: 'session' | 'live'
  joinURL: string
}

export interface LiveSession extends Document, SessionOutline {
  /** The start. */
  date: Instant
  /** The day's midnight in the time zone where the session was planned, and the name of that zone. */
  day: Instant
  timeZone: string
  /** `Clients` ids. */
  participants: string[]
  /** True if any client of the trainer may book a place, as long as one is free. */
  public: boolean
  /** The number of places, as text if it was typed in the session editor. Empty or 0 for no limit. */
  limit: number | string
  /** The client tags that the session is reserved for, or 'public' for no such restriction. */
  tags: 'public' | string[]
  /** `Professionals` ids of the trainer who created the session, and of that trainer's manager. */
  owner: string
  team: string
  removed: boolean
  createdAt: Instant
}

/** The copy in a participant's calendar. With `participants`, a class of a thousand would store a million ids. */
export type SessionCopy = Omit<LiveSession, 'participants'>

/** A recorded class. */
export interface VideoSession extends LibraryItem {
  url: string
  description: string
  tags: string[]
  /** The client tags with which a client can see it, or -1 for every client. */
  visibility: -1 | string[]
}
