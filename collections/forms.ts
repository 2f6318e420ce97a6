import type { Instant } from './types'

export interface FormQuestion {
  question: string
}

export interface AnsweredQuestion extends FormQuestion {
  /** Missing or empty until answered. */
  answer?: string
}

/** A questionnaire that a trainer keeps to send. No two have the same name. */
export interface FormTemplate {
  /** Missing where a process of an earlier version has just written it. */
  id?: string
  name: string
  /** Sent to every new client. */
  automatic: boolean
  questions: FormQuestion[]
}

/** A questionnaire sent to a client. */
export interface ClientForm {
  name: string
  /** "private" when the trainer filled it in for the client. */
  id: string
  formCompleted: boolean
  /** The day it was sent, then the day it was answered. */
  formCompletedDate: Instant
  questions: AnsweredQuestion[]
}
