import { Refusal } from '@/both/platform/caller'
import { now } from '@/collections/types'
import type { Area } from './area'
import { newId } from './database/store'
import { NoRoom } from './diskSpace'
import type { Job } from './jobs'
import { TooOften } from './limits/limits'
import { report } from './report'
import { transaction, type TransactionContext } from './transaction'

/**
 * A transactional outbox: long work that must not stop half-way. Its parts are stored in the same transaction as the
 * call, so all of them are done even if this process dies. Others get their turn between two parts. The caller gets the
 * answer after the last one.
 */

/** Returned by a part that has left something to do. It runs once more, after others have had their turn. */
export const again = Symbol('again')

type Work<Part> = (context: TransactionContext, part: Part) => Promise<unknown>
const works = new Map<string, Work<never>>()

/** The name of the first work of this kind. Its parts were once stored without a name. */
export const messagesToMany = 'messagesToMany'

/**
 * Declares such work. Several parts run in a transaction each, so documents may have changed since the call. With
 * `asksOutside`, the parts run after the answer, since another service may be away.
 */
export function outboxWork<Part extends object>(name: string, run: Work<Part>, { asksOutside = false } = {}) {
  works.set(name, run)
  return async (context: TransactionContext, parts: readonly Part[]): Promise<void> => {
    const [only, ...more] = parts
    if (!asksOutside && only && !more.length && (await run(context, only)) !== again) return
    const deliveries = parts.map((part) => ({ _id: newId(), work: name, part, createdAt: now() }))
    await context.db.deliveries.insertMissing(deliveries)
    // A server that closes leaves the other parts to the job `finishDeliveries` of the next one.
    const later = asksOutside ? context.afterAnswer : context.afterCommit
    for (const { _id } of deliveries) later(() => context.closing.aborted || settle(context, _id))
  }
}

/** Runs the parts that are left after a crash or a failure. */
const finishDeliveries: Job = {
  at: '* * * * *',
  async run(services) {
    for (const { _id, work } of await services.db.deliveries.sorted({}, 'createdAt', 1000, ['work'])) {
      try {
        await transaction(services, (context) => settle(context, _id))
      } catch (error) {
        report(work ?? messagesToMany, error)
        // The disk is full, so the others would fail too, and logging each failure would fill it further.
        if (error instanceof NoRoom) return
        // A refused part would be refused every minute, before all others. It is given up.
        if (error instanceof Refusal && !(error instanceof TooOften)) await services.db.deliveries.remove(_id)
      }
    }
  },
}

export const longWork = { indexes: { deliveries: {} }, jobs: { finishDeliveries } } satisfies Area

async function settle(context: TransactionContext, id: string): Promise<void> {
  const { deliveries } = context.db
  // Locks the part. If two processes want it, the second one finds it deleted.
  const delivery = await deliveries.update(id, () => {})
  if (!delivery) return
  const { work = messagesToMany, part = delivery } = delivery
  const run = works.get(work)
  if (!run) throw new Error(`Nobody does ${work}`)
  if (await run(context, part as never) !== again) await deliveries.remove(id)
  else context.afterCommit(() => context.closing.aborted || settle(context, id))
}
