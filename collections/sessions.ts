import type { LibraryItem } from './library'
import type { Document, Instant } from './types'

/** What a live session is about, whether it has a date already or waits in a program. */
export interface SessionOutline {
  title: string
  details: string
  /** Minutes. */
  duration: number
  sessionType: 'online' | 'face2face'
  /** What `joinURL` leads to: a recorded video of the library, or a meeting. */
  source?: 'session' | 'live'
  joinURL: string
}

export interface LiveSession extends Document, SessionOutline {
  /** The start. */
  date: Instant
  /** Midnight of its day and the name of the time zone, both where it was planned. */
  day: Instant
  timeZone: string
  /** `Clients` ids. */
  participants: string[]
  /** Any client of the trainer may book a place while there is one. */
  public: boolean
  /** Places; text as typed in the session editor. Empty or 0 for no limit. */
  limit: number | string
  /** The client tags that the session is reserved for, or 'public' for no such restriction. */
  tags: 'public' | string[]
  /** `Professionals` ids of the trainer who made it and of the manager of his team. */
  owner: string
  team: string
  removed: boolean
  createdAt: Instant
}

/** The session in a participant's calendar, without the others: each of a thousand would have a thousand names. */
export type SessionCopy = Omit<LiveSession, 'participants'>

/** A recorded class. */
export interface VideoSession extends LibraryItem {
  url: string
  description: string
  tags: string[]
  /** The client tags that let a client see it; -1 for every client. */
  visibility: -1 | string[]
}
