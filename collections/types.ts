/** A point in time: ISO text in UTC with milliseconds, so that instants sort and compare as text. */
export type Instant = string

export const now = (): Instant => new Date().toISOString()

/** The call that has changed a record last. Only valid while `at` is equal to the record's `updatedAt`. */
export interface Version {
  call: string
  at: Instant
}

export interface Document {
  _id: string
}
