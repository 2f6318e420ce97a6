import type { MeasurementCheck, ProgressPhotoSet } from './evolution'
import type { SessionCopy } from './sessions'
import type { Document, Instant, Version } from './types'
import type { ItemResult, WorkoutCopy } from './workouts'

/** A task on one day of a client's calendar. */
export type CalEvent =
  | WorkoutEvent
  | CardioEvent
  | BodyStatsEvent
  | BodyPhotoEvent
  | LiveSessionEvent
  | FreeActivityEvent

interface AnyEvent extends Document {
  clientId: string
  /** The login account that planned the event. For a free activity, the `Professionals` id of the client's trainer. */
  professionalId?: string
  title: string
  /** The day's midnight in its planner's time zone. */
  date: Instant
  completed: boolean
  removed: boolean
  createdAt: Instant
  updatedAt?: Instant
  version?: Version
  /** The id of the program whose assignment created the event. */
  programOrigin?: string
}

export interface WorkoutEvent extends AnyEvent {
  type: 'workout'
  workout: EventWorkout
  /** True if the result has comments. Calendars mark that, and need not load the comments. */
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
  /** A copy of the session, with its id. */
  payload: SessionCopy
  resultCardio?: ResultCardio
}

/** An activity that the client has logged without being asked. */
export interface FreeActivityEvent extends AnyEvent {
  type: 'registerActivity'
  text: ''
  payload: FreeActivityPayload
}

export interface CardioGoal {
  activity: CardioActivity
  /** The goal. */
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

/** The result of a workout. Like all results it holds texts as typed, which may be empty. */
export interface ResultGeneral {
  comments: string
  /** The effort, from "1" to "10". */
  rpe?: string
  time: ResultTime
  /** A percentage, which the server adds. */
  compliance?: number
}

/** An entry in the history of an exercise: the workout, what was planned, and what was logged. */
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

/** The result of a cardio task, or of a live session, which has no distance. */
export interface ResultCardio {
  target: {
    /** Kilometres. */
    distance?: string
    calories: string
    time: ResultTime
  }
  comments: string
  /** The effort, from "1" to "10". */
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

/** The duration of an event that takes the whole day. */
export const allDay = -1

/** An entry of a trainer's own agenda. */
export interface CalEventProf extends Document {
  title: string
  details: string
  date: Instant
  /** Minutes, or `allDay`. */
  duration: number
  visibilityPublic: boolean
  /** `Professionals` ids of the author, and of the manager of the author's team. */
  owner: string
  team: string
  removed: boolean
  /** Stored with this spelling. */
  createtAt: Instant
  updatedAt: Instant
}

/** An entry in the feed that tells trainers what their clients have just done. */
export interface RecentTask extends Document {
  clientId: string
  /** The owner of the team that trains the client. */
  professionalId: string
  type: CalEvent['type'] | 'completedForm' | 'askedTags' | 'invitedAddress'
  /** The name of what was done. */
  text: string
  date: Instant
}
