import { minutesOf } from '@/both/agenda/times'
import { isWebLink } from '@/both/rules'
import type { SessionOutline } from '@/collections/sessions'
import { getDurationString } from '@/imports/startup/client/helpers/template/date-time'

/** A live session as it is typed. */
export interface SessionDraft {
  title: string
  details: string
  /** Both "HH:mm". */
  time: string
  duration: string
  sessionType: SessionOutline['sessionType'] | ''
  source?: SessionOutline['source']
  /** The address of the chosen video, and that of a meeting: each stays while the other source is tried. */
  video?: string
  link: string
}

export const sessionTypes = [{ value: 'online', label: 'Online' }, { value: 'face2face', label: 'Presencial' }] as const

export const detailsExample = 'Puedes detallar en qué va a consistir la sesión, '
  + 'materiales necesarios para su desarrollo, si es necesaria la contraseña para unirse…'

export const newSession = (given?: Partial<SessionDraft>): SessionDraft =>
  ({ title: '', details: '', time: '00:00', duration: '00:00', sessionType: '', link: '', ...given })

/** The first video is chosen by itself, which nobody has entered while the source is another. */
export const enteredOf = <Draft extends SessionDraft>(draft: Draft): Draft =>
  (draft.source === 'session' ? draft : { ...draft, video: undefined })

/** A device with a clock of twelve hours shows a duration of 45 minutes as "12:45 a. m.". */
export const durationInWords = (duration: string): string =>
  (minutesOf(duration) ? getDurationString(minutesOf(duration)) : 'En horas y minutos')

export function outlineOf(draft: SessionDraft): SessionOutline {
  const { title, details, duration, sessionType, source, video, link } = draft
  const common = { title, details, duration: minutesOf(duration) }
  const typed = link.trim()
  // Its field is out of sight, so half a link that was left in it must not hold the session back.
  if (sessionType !== 'online') return { ...common, sessionType: 'face2face', joinURL: isWebLink(typed) ? typed : '' }
  return { ...common, sessionType, source, joinURL: source === 'session' ? video ?? '' : typed }
}
