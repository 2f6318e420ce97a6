import type { Instant } from './types'

export interface FormQuestion {
  question: string
}

export interface AnsweredQuestion extends FormQuestion {
  /** Missing or empty until answered. */
  answer?: string
}

/** A questionnaire that a trainer can send to clients. No two have the same name. */
export interface FormTemplate {
  /** Missing if a process of an earlier version has just written the template. */
  id?: string
  name: string
  /** True if it is sent to every new client. */
  automatic: boolean
  questions: FormQuestion[]
}

/** A questionnaire sent to a client. */
export interface ClientForm {
  name: string
  /** "private" if the trainer filled it in for the client. */
  id: string
  formCompleted: boolean
  /** The day on which it was sent, then the day on which it was answered. */
  formCompletedDate: Instant
  questions: AnsweredQuestion[]
}
