import type { CalEvent } from '@/collections/calEvents'
import type { ClientMetric, Evolution, MeasurementCheck, ProgressPhotoSet } from '@/collections/evolution'
import { type Instant, now } from '@/collections/types'
import { expectPictures } from '../namedFiles'
import { markActive } from '../people'
import { Refusal, type Trainee, type Trainer } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { clientOf } from '../rights'

type MemberContext = MutationContext<Trainer | Trainee>
type Dated = { date: Instant }

/** Adds measurements of the day, by default of this moment, and completes the task that asked for them. */
async function newBodyStats(
  context: MemberContext,
  clientId: string,
  eventId: string | false | undefined,
  measured: Omit<MeasurementCheck, 'date'>,
  day?: Instant,
): Promise<void> {
  const check = { ...measured, date: '' }
  await addEntry(context, clientId, eventId, 'bodyStats', { result: check }, (evolution) => {
    const checks = evolution.checks ?? []
    check.date = freeDate(checks, day)
    evolution.checks = newestFirst([...checks, check])
    // Measurements of an earlier day do not replace the value of a later one; within a day the last saved holds.
    const later = checks.filter((each) => dayOf(each) > dayOf(check))
    for (const metric of evolution.metrics) {
      const current = check.metrics?.[metric.id]
      const isOutdated = isBeforeStart(check, metric) || later.some((each) => each.metrics?.[metric.id])
      if (current && !isOutdated) Object.assign(metric, { current, updatedAt: now() })
    }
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
    photo.date = freeDate(photos, day)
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

const dayOf = ({ date }: Dated) => date.slice(0, 10)

/** From the midnight UTC at which a day is dated until it has ended in every time zone. */
const longestDay = 36 * 3_600_000

/** Whether the value with which the metric began, such as the weight given at sign-up, is of a later day. */
const isBeforeStart = ({ date }: Dated, { data: [start] = [] }: ClientMetric) =>
  !!start && Date.parse(date) + longestDay < Date.parse(start.t)

const newestFirst = <E extends Dated>(entries: E[]): E[] => entries.sort((a, b) => b.date.localeCompare(a.date))

/**
 * The date is the key of an entry. Entries of one day differ in their milliseconds: those of the time of saving, or the
 * next that are free.
 */
function freeDate(taken: Dated[], day: Instant = now()): Instant {
  const toTheSecond = day.slice(0, '2026-01-01T00:00:00.'.length)
  const start = new Date().getMilliseconds()
  for (let step = 0; step < 1000; step++) {
    const date = `${toTheSecond}${String((start + step) % 1000).padStart(3, '0')}Z`
    if (!taken.some((entry) => entry.date === date)) return date
  }
  throw new Refusal('Este día ya tiene demasiados registros.')
}

/** A value that was typed by mistake goes with its check: the metric stands where the others, or its start, left it. */
async function removeCheckForClient({ db, caller }: MemberContext, clientId: string, date: Instant): Promise<void> {
  await clientOf(db, caller, clientId)
  await db.clients.update(clientId, ({ evolution }) => {
    const removed = evolution.checks?.find((check) => check.date === date)
    evolution.checks = evolution.checks?.filter((check) => check.date !== date)
    for (const metric of evolution.metrics) {
      if (!metric.current || removed?.metrics?.[metric.id] !== metric.current) continue
      const newest = evolution.checks?.find((check) => check.metrics?.[metric.id] && !isBeforeStart(check, metric))
      const [start] = metric.data ?? []
      metric.current = newest?.metrics?.[metric.id] ?? start?.y ?? ''
      metric.updatedAt = newest?.date ?? start?.t
    }
  })
}

async function removePhotosForClient({ db, caller }: MemberContext, clientId: string, date: Instant): Promise<void> {
  await clientOf(db, caller, clientId)
  await db.clients.update(clientId, ({ evolution }) => {
    evolution.photos = evolution.photos?.filter((set) => set.date !== date)
  })
}

export const mutations = { newBodyStats, newPhotosForClient, removeCheckForClient, removePhotosForClient }
