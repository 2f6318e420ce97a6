import type { MeasurementCheck, ProgressPhotoSet } from './evolution'
import type { SessionCopy } from './sessions'
import type { Document, Instant, Version } from './types'
import type { ItemResult, WorkoutCopy } from './workouts'

/** A task on one day of a trainee's calendar. */
export type CalEvent =
  | WorkoutEvent
  | CardioEvent
  | BodyStatsEvent
  | BodyPhotoEvent
  | LiveSessionEvent
  | FreeActivityEvent

interface AnyEvent extends Document {
  clientId: string
  /** The login account that planned it, but for a free activity the `Professionals` id of the client's trainer. */
  professionalId?: string
  title: string
  /** Local midnight of the day. */
  date: Instant
  completed: boolean
  removed: boolean
  createdAt: Instant
  updatedAt?: Instant
  version?: Version
  /** The program whose assignment made the event. */
  programOrigin?: string
}

export interface WorkoutEvent extends AnyEvent {
  type: 'workout'
  workout: EventWorkout
  /** The result has comments: a calendar shows a mark, and need not carry them. */
  commented?: boolean
}

interface CardioEvent extends AnyEvent, CardioGoal {
  type: 'cardio'
  resultCardio?: ResultCardio
}

export interface BodyStatsEvent extends AnyEvent {
  type: 'bodyStats'
  result?: MeasurementCheck
}

interface BodyPhotoEvent extends AnyEvent {
  type: 'bodyPhoto'
  photo?: ProgressPhotoSet
}

export interface LiveSessionEvent extends AnyEvent {
  type: 'liveSession'
  /** Its id included. */
  payload: SessionCopy
  resultCardio?: ResultCardio
}

/** Something that the trainee did unasked. */
export interface FreeActivityEvent extends AnyEvent {
  type: 'registerActivity'
  text: ''
  payload: FreeActivityPayload
}

export interface CardioGoal {
  activity: CardioActivity
  /** The target. */
  cardioText: string
}

export type CardioActivity =
  | 'Running'
  | 'Walking'
  | 'Cycling'
  | 'Elliptical'
  | 'Rower'
  | 'Swimming'
  | 'Stairclimber'
  | 'Series'
  /** Any other activity: 'General' in a program, 'Otro' when planned by itself. */
  | 'General'
  | 'Otro'

/** The client's own copy of a workout, with the results. */
export interface EventWorkout extends WorkoutCopy {
  resultGeneral?: ResultGeneral
  /** `Images` ids; the first is shown. */
  images?: string[]
}

/** Results hold texts as typed, possibly empty; an effort goes from "1" to "10". */
export interface ResultGeneral {
  comments: string
  /** Effort. */
  rpe?: string
  time: ResultTime
  /** Percentage, added by the server. */
  compliance?: number
}

/** One time that a client did an exercise: in which workout, what was planned and what he logged. */
export interface ExerciseHistoryEntry {
  calEventId: string
  calEventDate: Instant
  calEventTitle: string
  calEventsResult: Pick<ResultGeneral, 'rpe'>
  exerciseSets: number | string
  exerciseTarget: string
  /** Seconds. */
  exerciseRest: string
  exerciseNotes: string
  exerciseResult: ItemResult
}

/** The result of a cardio task or of a live session, which has no distance. */
export interface ResultCardio {
  target: {
    /** Kilometres. */
    distance?: string
    calories: string
    time: ResultTime
  }
  comments: string
  /** Effort. */
  rpe?: string
}

export interface ResultTime {
  hours: string
  minutes: string
  seconds: string
}

export interface FreeActivityPayload {
  details: string
  /** Kilometres. */
  distance: string
  timeHour: string
  timeMinute: string
  timeSecond: string
  calories: string
  effort?: string
}

/** The duration of what takes the whole day. */
export const allDay = -1

/** An entry of a trainer's own agenda. */
export interface CalEventProf extends Document {
  title: string
  details: string
  date: Instant
  /** Minutes, or `allDay`. */
  duration: number
  visibilityPublic: boolean
  /** `Professionals` ids of the author and of the manager of his team. */
  owner: string
  team: string
  removed: boolean
  /** Spelled so. */
  createtAt: Instant
  updatedAt: Instant
}

/** One line of the feed that tells trainers what their clients have just done. */
export interface RecentTask extends Document {
  clientId: string
  /** The client's owning trainer. */
  professionalId: string
  type: CalEvent['type'] | 'completedForm' | 'askedTags' | 'invitedAddress'
  /** The name of what was done. */
  text: string
  date: Instant
}
