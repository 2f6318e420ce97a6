import type { CalEvent } from '@/collections/calEvents'
import type { Evolution, MeasurementCheck, ProgressPhotoSet } from '@/collections/evolution'
import { type Instant, now } from '@/collections/types'
import { expectPictures } from '../namedFiles'
import { markActive } from '../people'
import { Refusal, type Trainee, type Trainer } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { clientOf } from '../rights'
import { currentOf } from './ends'

type MemberContext = MutationContext<Trainer | Trainee>
type Dated = { date: Instant }

/** Adds measurements of the day, by default of this moment, and completes the task that asked for them. */
async function newBodyStats(
  context: MemberContext,
  clientId: string,
  eventId: string | false | undefined,
  measured: Omit<MeasurementCheck, 'date'>,
  day?: Instant,
  timeZone?: string,
): Promise<void> {
  const check = { ...measured, date: '' }
  await addEntry(context, clientId, eventId, 'bodyStats', { result: check }, (evolution) => {
    const { metrics, ...girths } = measured
    if (!Object.values({ ...metrics, ...girths }).some(Boolean)) throw new Refusal('Debes escribir al menos una medida')
    const checks = evolution.checks ?? []
    check.date = nextDate(checks, day)
    evolution.checks = newestFirst([...checks, check])
    followCheck(evolution, check, timeZone)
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
  await expectPictures(context, 'bodyPhoto', [front, side, back], { clientId })
  const photo: ProgressPhotoSet = { front, side, back, date: '' }
  await addEntry(context, clientId, eventId, 'bodyPhoto', { photo }, (evolution) => {
    if (!front && !side && !back) throw new Refusal('Debes subir al menos una foto')
    const photos = evolution.photos ?? []
    photo.date = nextDate(photos, day)
    evolution.photos = newestFirst([...photos, photo])
  })
}

/** Changes the client's evolution in one step, then completes the task, if there is one, with the result. */
async function addEntry(
  { db, caller, server }: MemberContext,
  clientId: string,
  eventId: string | false | undefined,
  kind: 'bodyStats' | 'bodyPhoto',
  result: object,
  add: (evolution: Evolution) => void,
): Promise<void> {
  const client = await clientOf(db, caller, clientId)
  const planned = eventId ? await db.calEvents.get(eventId) : undefined
  if (eventId && planned?.clientId !== clientId) throw new Refusal('Esta tarea no es de este cliente.')
  if (planned && planned.type !== kind) throw new Refusal('Este resultado no corresponde a esta tarea.')

  await db.clients.update(clientId, (stored) => {
    add(stored.evolution)
    markActive(stored)
  })
  if (!planned) return server.insertRecentTask(client, false, kind, '')

  // A task that a trainer removes while the client is doing it counts all the same.
  const event = await db.calEvents.update(planned._id, (stored: CalEvent) => {
    Object.assign(stored, result, { completed: true, removed: false, updatedAt: now() })
  })
  server.recalculateComplianceClient(clientId)
  server.insertRecentTask(client, event ?? planned)
}

/** A check has come or gone: what it says of a metric may be where that stands now, or no longer. */
function followCheck(evolution: Evolution, check: MeasurementCheck, timeZone?: string): void {
  for (const metric of evolution.metrics.filter(({ id }) => check.metrics?.[id])) {
    const current = currentOf(metric, evolution, timeZone)
    metric.current = current?.y ?? ''
    metric.updatedAt = current?.t === check.date ? now() : current?.t
  }
}

const newestFirst = <E extends Dated>(entries: E[]): E[] => entries.sort((a, b) => b.date.localeCompare(a.date))

/**
 * The date is the key of an entry: the given one, with the milliseconds of the time of saving. What is saved later for
 * the same day comes after it.
 */
function nextDate(taken: Dated[], day: Instant = now()): Instant {
  const toTheSecond = '2026-01-01T00:00:00.'.length
  const date = day.slice(0, toTheSecond) + now().slice(toTheSecond)
  const last = taken.find((entry) => entry.date.slice(0, 10) === day.slice(0, 10))
  return last && last.date >= date ? new Date(Date.parse(last.date) + 1).toISOString() : date
}

/** A value that was typed by mistake goes with its check: the metric stands where the others, or its start, left it. */
async function removeCheckForClient(
  { db, caller }: MemberContext,
  clientId: string,
  date: Instant,
  timeZone?: string,
): Promise<void> {
  await clientOf(db, caller, clientId)
  await db.clients.update(clientId, ({ evolution }) => {
    const removed = evolution.checks?.find((check) => check.date === date)
    evolution.checks = evolution.checks?.filter((check) => check !== removed)
    if (removed) followCheck(evolution, removed, timeZone)
  })
}

async function removePhotosForClient({ db, caller }: MemberContext, clientId: string, date: Instant): Promise<void> {
  await clientOf(db, caller, clientId)
  await db.clients.update(clientId, ({ evolution }) => {
    evolution.photos = evolution.photos?.filter((set) => set.date !== date)
  })
}

export const mutations = { newBodyStats, newPhotosForClient, removeCheckForClient, removePhotosForClient }
