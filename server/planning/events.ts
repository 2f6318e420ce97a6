import { z } from 'zod'
import { expectPictures } from '@/both/namedFiles'
import { markActive } from '@/both/people'
import { rewrite } from '@/both/planning/mutations'
import { notAllowed, Refusal, type Trainer } from '@/both/platform/caller'
import { containing, not, oneOf } from '@/both/platform/selector'
import { changedBy, expectOpened } from '@/both/platform/versions'
import { clientOf } from '@/both/rights'
import { picturesOf } from '@/both/training/items'
import type { CalEvent } from '@/collections/calEvents'
import { type Instant, now } from '@/collections/types'
import { tellCancelled, tellChange } from '@/server/agenda/shared/news'
import { type Changed, changeSession, checkSession, takeOut } from '@/server/agenda/shared/sessions'
import { changeClient } from '@/server/clients/shared/change'
import { insertRecentTask } from '@/server/clients/shared/recentTasks'
import { id, instant, opened, optional } from '@/server/platform/arguments'
import { expectWritable } from '@/server/platform/database/session'
import { newId } from '@/server/platform/database/store'
import { type Context, type MemberContext, method } from '@/server/platform/declare'
import { inGroups } from '@/server/platform/groups'
import { outboxWork } from '@/server/platform/outbox'
import { changeEvent, eventOf, eventsOf, type KnownEvent } from './eventOf'
import { expectFigures } from './figures'
import { eventChange, newEvent } from './shapes'
import { reviewCompliance } from './shared/compliance'
import { checkRepetition, markNewTasks } from './shared/planned'

/** Events of a client's calendar. Trainers plan, change and remove tasks. Clients add and remove own activities. */

const eventIds = z.array(id).max(10_000)

const completedMeanwhile = () => new Refusal('El cliente ya ha completado esta tarea, y no se puede cambiar.')

export const eventMethods = {
  /** Adds an event, and another one like it on each of the further days. Returns the id of the first. */
  addEventToClient: method(
    'member',
    [newEvent, optional(z.array(instant).max(10_000))],
    async (context, given, furtherDays) => {
      const { db, caller } = context
      await clientOf(db, caller, given.clientId)
      const common = { removed: false, createdAt: now() }
      if (given.type === 'registerActivity') {
        if (caller.kind !== 'client') throw notAllowed()
        const { timeHour, timeMinute, timeSecond, distance, calories } = given.payload
        expectFigures([timeHour, timeMinute, timeSecond], distance, calories)
        const activity = { ...given, ...common, professionalId: caller.teamId, text: '', completed: true } as const
        const event = await db.calEvents.insert({ ...activity, _id: context.newId() })
        const client = await changeClient(context, given.clientId, (stored) => markActive(stored, context.at))
        await insertRecentTask(context, client, event)
        return event._id
      }

      if (caller.kind !== 'trainer') throw notAllowed()
      if (given.type === 'workout') await expectPictures(context, 'exercisePhoto', picturesOf(given.workout.exercises))
      const days = new Set(furtherDays)
      days.delete(given.date)
      checkRepetition(days.size)
      const task = { ...given, ...common, professionalId: caller.accountId, completed: false }
      expectWritable(JSON.stringify(task).length * days.size)
      const event = await db.calEvents.insert(task)
      await repeatEach(context, inGroups([...days], writtenAtOnce).map((dates) => ({ event, dates })))
      await markNewTasks(context, [given.clientId])
      return event._id
    },
    { long: true },
  ),

  /**
   * Changes the given fields of a pending event, and returns its id. A live session is moved for all participants. The
   * later events get the same workout, unless they are completed or removed by then.
   */
  updateEventToClient: method(
    'trainer',
    [eventChange, id, optional(eventIds), opened],
    async (context, { date, payload, ...content }, eventId, laterIds, version) => {
      const event = await eventOf(context, eventId)
      const later = await eventsOf(context, laterIds ?? [])
      if (content.workout && [event, ...later].some(({ type }) => type !== 'workout')) {
        throw new Refusal('Este evento no es un workout.')
      }
      await expectPictures(context, 'exercisePhoto', picturesOf(content.workout?.exercises ?? []))
      const sessionId = sessionIdOf(event)
      const move = sessionId && date && await moveSession(context, sessionId, event.date, date, payload?.date)

      await changeEvent(context, eventId, (stored) => {
        if (stored.completed) throw completedMeanwhile()
        expectOpened(stored, version)
        stored.date = date ?? stored.date
        rewrite(stored, content)
      })
      expectWritable(JSON.stringify(content).length * later.length)
      const [groups, mark] = [inGroups(later.map(({ _id }) => _id), writtenAtOnce), changedBy(context)]
      await rewriteEach(context, groups.map((ids) => ({ ids, content, mark })))
      if (date) reviewCompliance(context, [event.clientId, ...move ? move.after.participants : []])
      if (move) await tellChange(context, move)
      return eventId
    },
    { long: true },
  ),

  /**
   * Removes an event, and succeeds if it is already removed. Trainers may remove only pending tasks, and the client may
   * complete one while the page asks the trainer to confirm.
   */
  removeEventToClient: method('member', [id], async (context, eventId) => {
    const [event] = await eventsOf(context, [eventId])
    if (!event) return
    const isTask = event.type !== 'registerActivity'
    if (context.caller.kind === 'client' && isTask) throw notAllowed()
    await tellRemoved(context, [event])
    if (!(await remove(context, event, isTask))) throw completedMeanwhile()
    reviewCompliance(context, [event.clientId])
  }),

  /**
   * Removes those of the events that still exist, and returns their number. `keepCompleted` spares tasks that the
   * client has completed, perhaps while the page asked the trainer to confirm.
   */
  removeEventsToClient: method(
    'trainer',
    [eventIds, z.object({ keepCompleted: z.boolean() })],
    async (context, ids, { keepCompleted }) => {
      const events = await eventsOf(context, ids)
      const leaving = events.filter(({ completed }) => !(keepCompleted && completed))
      await tellRemoved(context, leaving)
      // Fewer live sessions at once, because removing such an event also changes the session.
      const [sessions, others] = [leaving.filter(sessionIdOf), leaving.filter((event) => !sessionIdOf(event))]
      const groups = [...inGroups(sessions, 5), ...inGroups(others, 20)]
      await removeEach(context, groups.map((some) => ({ events: some, keepCompleted, caller: context.caller })))
      reviewCompliance(context, leaving.map(({ clientId }) => clientId))
      return leaving.length
    },
  ),
}

/** Events per transaction. Each contains a workout, which may be large, and everybody else waits. */
const writtenAtOnce = 10

const repeatEach = outboxWork('repeatedEvents', ({ db }, { event, dates }: { event: CalEvent; dates: Instant[] }) =>
  db.calEvents.insertMissing(dates.map((date) => ({ ...event, _id: newId(), date }))))

type Content = Omit<z.output<typeof eventChange>, 'date' | 'payload'>
interface Rewriting {
  ids: string[]
  content: Content
  mark?: ReturnType<typeof changedBy>
}
const rewriteEach = outboxWork('rewrittenEvents', async ({ db }, { ids, content, mark }: Rewriting) => {
  for (const _id of ids) {
    await db.calEvents.update(_id, (stored) => {
      if (stored.completed) return
      rewrite(stored, content)
      Object.assign(stored, mark ?? { updatedAt: now() })
    })
  }
})

interface Removal {
  events: KnownEvent[]
  keepCompleted: boolean
  caller: Trainer
}
const removeEach = outboxWork('removedEvents', async (context, { events, keepCompleted, caller }: Removal) => {
  for (const event of events) await remove({ ...context, caller }, event, keepCompleted)
})

const sessionIdOf = (event: KnownEvent) => (event.type === 'liveSession' ? event.payload._id : undefined)

/** Tells each client in one mail about all the sessions that are lost with these events. */
async function tellRemoved(context: MemberContext, events: KnownEvent[]): Promise<void> {
  const places = events.filter(({ type }) => type === 'liveSession')
  for (const clientId of new Set(places.map((event) => event.clientId))) {
    const ids = places.flatMap((event) => (event.clientId === clientId && sessionIdOf(event)) || [])
    const taken = { _id: oneOf(ids), participants: containing(clientId) }
    await tellCancelled(context, [clientId], await context.db.liveSessions.find({ ...taken, removed: not(true) }))
  }
}

/** Moves a session to another day. Without a new start, it stays as long after midnight as before. */
function moveSession(
  context: Context<'trainer'>,
  sessionId: string,
  formerDay: Instant,
  day: Instant,
  start?: Instant,
): Promise<Changed> {
  return changeSession(context, sessionId, (session) => {
    const date = start ?? new Date(Date.parse(session.date) + Date.parse(day) - Date.parse(formerDay)).toISOString()
    checkSession(Object.assign(session, { day, date }))
  })
}

async function remove(context: MemberContext, event: KnownEvent, keepCompleted: boolean): Promise<boolean> {
  const sessionId = sessionIdOf(event)
  // Always locks the session before its events, to avoid a deadlock.
  if (sessionId) await context.lock(`session ${sessionId}`)
  const changed = await context.db.calEvents.update(event._id, (stored) => {
    if (!(keepCompleted && stored.completed)) Object.assign(stored, { removed: true, updatedAt: now() })
  })
  if (!changed?.removed) return false
  if (sessionId) await takeOut(context, sessionId, event.clientId)
  return true
}
