import { inCalendar } from '@/both/planning/rows'
import { not, oneOf } from '@/both/platform/selector'
import { reachable } from '@/both/rights'
import { picturesOf } from '@/both/training/items'
import type { CalEvent } from '@/collections/calEvents'
import type { ProgressPhotoSet } from '@/collections/evolution'
import { id } from '@/server/platform/arguments'
import { publication, type PublicationContext } from '@/server/platform/declare'
import { pictures } from '@/server/platform/files/methods'
import { type Query, query } from '@/server/platform/live/liveQuery'

/** Publications of a client's calendar, for the client and the trainers. */

/** True if the caller may see the client's calendar. `follow` ends that at once for a trainer who loses the client. */
const reaches = async ({ caller, follow }: PublicationContext<'member'>, clientId: string): Promise<boolean> =>
  caller.kind === 'client'
    ? clientId === caller.clientId
    : (await follow(query('clients', { ...reachable(caller), _id: clientId }, ['userId']))).length > 0

const ofClient = (queries: (clientId: string) => Query[]) =>
  publication('member', [id], async (context, clientId) => (await reaches(context, clientId) ? queries(clientId) : []))

export const calendarPublications = {
  /** All events, with the few fields that the calendar and the list of a day show. */
  allCalEventsPerClient: ofClient((clientId) => [query('calEvents', { clientId, removed: not(true) }, inCalendar)]),

  /** One event with all fields, and the records of its pictures, or its live session. */
  getCalWorkout: publication('member', [id], async (context, _id) => {
    const whole = query('calEvents', { _id, removed: not(true) })
    const [event] = await context.follow(whole)
    if (!event || !(await reaches(context, event.clientId))) return []
    const readable = [
      { 'meta.clientId': event.clientId },
      { 'meta.team': context.caller.teamId, 'meta.type': 'exercisePhoto' } as const,
    ]
    const ids = picturesIn(event)
    if (ids.length) return [whole, pictures({ _id: oneOf(ids), anyOf: readable })]
    // Only trainers see who else takes part.
    if (event.type !== 'liveSession' || context.caller.kind !== 'trainer') return [whole]
    return [whole, query('liveSessions', { _id: event.payload._id, team: context.caller.teamId, removed: not(true) })]
  }),

  /** Body photos of the client's photo sets and tasks. Uploaded photos that were not saved are not for the trainers. */
  clientBodyPhotos: publication('member', [id], async (context, clientId) => {
    if (!(await reaches(context, clientId))) return []
    const [client] = await context.follow(query('clients', { _id: clientId }, ['evolution.photos']))
    const tasks = await context.follow(
      query('calEvents', { clientId, type: 'bodyPhoto', removed: not(true) }, ['photo']),
    )
    const ofTasks = tasks.map((task) => ('photo' in task ? task.photo : undefined))
    const ids = [...(client?.evolution?.photos ?? []), ...ofTasks].flatMap(viewsOf)
    return [pictures({ '_id': oneOf(ids), 'meta.clientId': clientId, 'meta.type': 'bodyPhoto' })]
  }),

  clientWorkoutPhotos: ofClient((clientId) => [
    pictures({ 'meta.clientId': clientId, 'meta.type': 'resultWorkoutPhoto' }),
  ]),
}

function picturesIn(event: CalEvent): string[] {
  if (event.type === 'workout') return [...picturesOf(event.workout.exercises), ...(event.workout.images ?? [])]
  return event.type === 'bodyPhoto' ? viewsOf(event.photo) : []
}

const viewsOf = (set: ProgressPhotoSet | undefined): string[] =>
  [set?.front, set?.side, set?.back].filter((view) => typeof view === 'string')
