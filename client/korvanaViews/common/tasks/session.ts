import { minutesOf } from '@/both/agenda/times'
import { isWebLink } from '@/both/rules'
import type { SessionOutline } from '@/collections/sessions'
import { getDurationString } from '@/imports/startup/client/helpers/template/date-time'

/** A live session in its form. */
export interface SessionDraft {
  title: string
  details: string
  /** The start and the duration, both as "HH:mm". */
  time: string
  duration: string
  sessionType: SessionOutline['sessionType'] | ''
  source?: SessionOutline['source']
  /** The addresses of the chosen video and of a meeting. Each is kept while the other source is tried. */
  video?: string
  link: string
}

export const sessionTypes = [{ value: 'online', label: 'Online' }, { value: 'face2face', label: 'Presencial' }] as const

export const detailsExample = 'Puedes detallar en qué va a consistir la sesión, '
  + 'materiales necesarios para su desarrollo, si es necesaria la contraseña para unirse…'

export const newSession = (given?: Partial<SessionDraft>): SessionDraft =>
  ({ title: '', details: '', time: '00:00', duration: '00:00', sessionType: '', link: '', ...given })

/** Returns what a person has entered: not the video that is chosen automatically, unless videos are the source. */
export const enteredOf = <Draft extends SessionDraft>(draft: Draft): Draft =>
  (draft.source === 'session' ? draft : { ...draft, video: undefined })

/** Returns the duration as a text, since a device with a 12-hour clock shows 45 minutes as "12:45 a. m.". */
export const durationInWords = (duration: string): string =>
  (minutesOf(duration) ? getDurationString(minutesOf(duration)) : 'En horas y minutos')

export function outlineOf(draft: SessionDraft): SessionOutline {
  const { title, details, duration, sessionType, source, video, link } = draft
  const common = { title, details, duration: minutesOf(duration) }
  const typed = link.trim()
  // The field of the link is hidden here, so half a link that was left in it must not stop the session.
  if (sessionType !== 'online') return { ...common, sessionType: 'face2face', joinURL: isWebLink(typed) ? typed : '' }
  return { ...common, sessionType, source, joinURL: source === 'session' ? video ?? '' : typed }
}
