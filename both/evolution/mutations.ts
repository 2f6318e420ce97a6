import type { CalEvent } from '@/collections/calEvents'
import type { Evolution, EvolutionEntry, MeasurementCheck, ProgressPhotoSet } from '@/collections/evolution'
import type { Instant } from '@/collections/types'
import { expectPictures } from '../namedFiles'
import { markActive } from '../people'
import { Refusal, type Trainee, type Trainer } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { clientOf } from '../rights'
import { currentOf } from './ends'

type MemberContext = MutationContext<Trainer | Trainee>

/** Where an entry stands: in the client's evolution, and in the task that asked for it. */
const places = {
  bodyStats: { list: 'checks', field: 'result' },
  bodyPhoto: { list: 'photos', field: 'photo' },
} as const

/** Adds measurements of the day, by default of this moment, and completes the task that asked for them. */
async function newBodyStats(
  context: MemberContext,
  clientId: string,
  eventId: string | false | undefined,
  measured: Omit<MeasurementCheck, keyof EvolutionEntry>,
  day?: Instant,
  timeZone?: string,
): Promise<void> {
  const check = { ...measured, id: context.newId(), date: '' }
  await addEntry(context, clientId, eventId, 'bodyStats', check, (evolution) => {
    const { metrics, ...girths } = measured
    if (!Object.values({ ...metrics, ...girths }).some(Boolean)) throw new Refusal('Debes escribir al menos una medida')
    evolution.checks = withEntry(evolution.checks, check, context.at, day)
    followCheck(evolution, check, context.at, timeZone)
  })
}

async function newPhotosForClient(
  context: MemberContext,
  clientId: string,
  front: string | undefined,
  side: string | undefined,
  back: string | undefined,
  eventId?: string | false,
  day?: Instant,
): Promise<void> {
  const photo: ProgressPhotoSet = { front, side, back, id: context.newId(), date: '' }
  await addEntry(context, clientId, eventId, 'bodyPhoto', photo, (evolution) => {
    if (!front && !side && !back) throw new Refusal('Debes subir al menos una foto')
    evolution.photos = withEntry(evolution.photos, photo, context.at, day)
  })
  // Not before: a trainer who has lost the client could not upload them, and is to hear of that.
  await expectPictures(context, 'bodyPhoto', [front, side, back], { clientId })
}

/** Changes the client's evolution in one step, then completes the task, if there is one, with the entry. */
async function addEntry(
  { db, caller, server, at, isOptimistic }: MemberContext,
  clientId: string,
  eventId: string | false | undefined,
  kind: keyof typeof places,
  entry: EvolutionEntry,
  add: (evolution: Evolution) => void,
): Promise<void> {
  const { list, field } = places[kind]
  const client = await clientOf(db, caller, clientId)
  // The page has heard what the call did, and not yet its answer.
  if (client.evolution[list]?.some(({ id }) => id === entry.id)) return
  const planned = eventId ? await db.calEvents.get(eventId) : undefined
  // A page that is opened on the client's progress knows nothing of tasks, and shows the entry all the same.
  const isOthers = planned ? planned.clientId !== clientId : eventId && !isOptimistic
  if (isOthers) throw new Refusal('Esta tarea no es de este cliente.')
  if (planned && planned.type !== kind) throw new Refusal('Este resultado no corresponde a esta tarea.')

  await db.clients.update(clientId, (stored) => {
    add(stored.evolution)
    markActive(stored, at)
  })
  if (!planned) return server.insertRecentTask(client, false, kind, '')

  // A task that a trainer removes while the client is doing it counts all the same.
  const event = await db.calEvents.update(planned._id, (stored: CalEvent) => {
    Object.assign(stored, { [field]: entry, completed: true, removed: false, updatedAt: at })
  })
  server.recalculateComplianceClient(clientId)
  server.insertRecentTask(client, event ?? planned)
}

/** A check has come or gone: what it says of a metric may be where that stands now, or no longer. */
function followCheck(evolution: Evolution, check: MeasurementCheck, at: Instant, timeZone?: string): void {
  for (const metric of evolution.metrics.filter(({ id }) => check.metrics?.[id])) {
    const current = currentOf(metric, evolution, timeZone, at)
    metric.current = current?.y ?? ''
    metric.updatedAt = current?.t
  }
}

/** The newest first. What is saved later for the same day comes before it. */
function withEntry<E extends EvolutionEntry>(entries: E[] = [], entry: E, at: Instant, day = at): E[] {
  entry.date = nextDate(entries, day, at)
  return [...entries, entry].sort((a, b) => b.date.localeCompare(a.date))
}

/** The given day with the milliseconds of the time of saving, or with more than those that it has. */
function nextDate(taken: EvolutionEntry[], day: Instant, at: Instant): Instant {
  const toTheSecond = '2026-01-01T00:00:00.'.length
  const date = day.slice(0, toTheSecond) + at.slice(toTheSecond)
  const last = taken.find((entry) => entry.date.slice(0, 10) === day.slice(0, 10))
  return last && last.date >= date ? new Date(Date.parse(last.date) + 1).toISOString() : date
}

/** By the date alone go pages of the version before, and entries that have no id. */
function takeOut<E extends EvolutionEntry>(entries: E[] = [], date: Instant, id?: string): E[] {
  const place = entries.findIndex((each) => (id ? each.id === id : each.date === date))
  return place < 0 ? [] : entries.splice(place, 1)
}

/** A value that was typed by mistake goes with its check: the metric stands where the others, or its start, left it. */
async function removeCheckForClient(
  { db, caller, at }: MemberContext,
  clientId: string,
  date: Instant,
  timeZone?: string,
  id?: string,
): Promise<void> {
  await clientOf(db, caller, clientId)
  await db.clients.update(clientId, ({ evolution }) => {
    for (const check of takeOut(evolution.checks, date, id)) followCheck(evolution, check, at, timeZone)
  })
}

async function removePhotosForClient(
  { db, caller }: MemberContext, clientId: string, date: Instant, id?: string,
): Promise<void> {
  await clientOf(db, caller, clientId)
  await db.clients.update(clientId, ({ evolution }) => void takeOut(evolution.photos, date, id))
}

export const mutations = { newBodyStats, newPhotosForClient, removeCheckForClient, removePhotosForClient }
