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

/** The fields that hold an entry: `list` in the client's evolution, and `field` in the task that asked for it. */
const places = {
  bodyStats: { list: 'checks', field: 'result' },
  bodyPhoto: { list: 'photos', field: 'photo' },
} as const

/** Adds measurements of the given day, by default of this moment, and completes the task that asked for them. */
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
  // Checked last: a trainer without access to the client could not upload the photos either, and has to be told why.
  await expectPictures(context, 'bodyPhoto', [front, side, back], { clientId })
}

/** Adds an entry to the client's evolution in one step, then completes the task that asked for it, if there is one. */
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
  // A page that replays this call may have received its effect already, before the answer.
  if (client.evolution[list]?.some(({ id }) => id === entry.id)) return
  const planned = eventId ? await db.calEvents.get(eventId) : undefined
  // A page that was opened on the client's progress has no tasks in its cache, and shows the entry all the same.
  const isOthers = planned ? planned.clientId !== clientId : eventId && !isOptimistic
  if (isOthers) throw new Refusal('Esta tarea no es de este cliente.')
  if (planned && planned.type !== kind) throw new Refusal('Este resultado no corresponde a esta tarea.')

  await db.clients.update(clientId, (stored) => {
    add(stored.evolution)
    markActive(stored, at)
  })
  if (!planned) return server.insertRecentTask(client, false, kind, '')

  // Also restores a task that a trainer has deleted while the client was doing it: it counts all the same.
  const event = await db.calEvents.update(planned._id, (stored: CalEvent) => {
    Object.assign(stored, { [field]: entry, completed: true, removed: false, updatedAt: at })
  })
  server.recalculateComplianceClient(clientId)
  server.insertRecentTask(client, event ?? planned)
}

/** Updates the current values of the metrics in a check that was added or removed. */
function followCheck(evolution: Evolution, check: MeasurementCheck, at: Instant, timeZone?: string): void {
  for (const metric of evolution.metrics.filter(({ id }) => check.metrics?.[id])) {
    const current = currentOf(metric, evolution, timeZone, at)
    metric.current = current?.y ?? ''
    metric.updatedAt = current?.t
  }
}

/** Returns the list with the new entry, the newest first. If a day has several entries, the one saved last is first. */
function withEntry<E extends EvolutionEntry>(entries: E[] = [], entry: E, at: Instant, day = at): E[] {
  entry.date = nextDate(entries, day, at)
  return [...entries, entry].sort((a, b) => b.date.localeCompare(a.date))
}

/** Returns the given day with the milliseconds of saving, or a millisecond after the last entry of that day. */
function nextDate(taken: EvolutionEntry[], day: Instant, at: Instant): Instant {
  const toTheSecond = '2026-01-01T00:00:00.'.length
  const date = day.slice(0, toTheSecond) + at.slice(toTheSecond)
  const last = taken.find((entry) => entry.date.slice(0, 10) === day.slice(0, 10))
  return last && last.date >= date ? new Date(Date.parse(last.date) + 1).toISOString() : date
}

/** Removes an entry, and returns it in a list. Without an `id` (older entries and pages) it is found by its date. */
function takeOut<E extends EvolutionEntry>(entries: E[] = [], date: Instant, id?: string): E[] {
  const place = entries.findIndex((each) => (id ? each.id === id : each.date === date))
  return place < 0 ? [] : entries.splice(place, 1)
}

/** Removes a check, as after a typing mistake. Its metrics get the value of the other checks, or of their start. */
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
