/** A point in time: ISO text in UTC with milliseconds, so that instants sort and compare as text. */
export type Instant = string

export const now = (): Instant => new Date().toISOString()

export interface Document {
  _id: string
}
