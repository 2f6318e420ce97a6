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
 * Long work that must not stop half-way. Its parts are stored with the call that asks for them, so that all of them
 * follow, even if this process does not live to do them. Between two, all others have their turn; whoever has called
 * gets the answer after the last. Elsewhere this is called a transactional outbox.
 */

/** The answer of a part that has left something of its own: it is done once more, when others have had their turn. */
export const again = Symbol('again')

type Work<Part> = (context: TransactionContext, part: Part) => Promise<unknown>
const works = new Map<string, Work<never>>()

/** The name of the first such work, whose parts were once stored without a name. */
export const messagesToMany = 'messagesToMany'

/**
 * Declares such work. Each part is a transaction, in which things may have changed since the call. What `asksOutside`
 * is done after the answer: another service may be away.
 */
export function owed<Part extends object>(name: string, run: Work<Part>, { asksOutside = false } = {}) {
  works.set(name, run)
  return async (context: TransactionContext, parts: readonly Part[]): Promise<void> => {
    const [only, ...more] = parts
    if (!asksOutside && only && !more.length && (await run(context, only)) !== again) return
    const deliveries = parts.map((part) => ({ _id: newId(), work: name, part, createdAt: now() }))
    await context.db.deliveries.insertMissing(deliveries)
    // A server that closes leaves the rest to the next one.
    const later = asksOutside ? context.afterAnswer : context.afterCommit
    for (const { _id } of deliveries) later(() => context.closing.aborted || settle(context, _id))
  }
}

/** Does what a crash or a failure has left over. */
const finishDeliveries: Job = {
  at: '* * * * *',
  async run(services) {
    for (const { _id, work } of await services.db.deliveries.sorted({}, 'createdAt', 1000, ['work'])) {
      try {
        await transaction(services, (context) => settle(context, _id))
      } catch (error) {
        report(work ?? messagesToMany, error)
        // Nor would the others find any: to tell it of each would fill the disk with our own log.
        if (error instanceof NoRoom) return
        // It would be refused every minute, before all that others are owed.
        if (error instanceof Refusal && !(error instanceof TooOften)) await services.db.deliveries.remove(_id)
      }
    }
  },
}

export const longWork = { indexes: { deliveries: {} }, jobs: { finishDeliveries } } satisfies Area

async function settle(context: TransactionContext, id: string): Promise<void> {
  const { deliveries } = context.db
  // Held from here: of two who come for it, the second finds it gone.
  const delivery = await deliveries.update(id, () => {})
  if (!delivery) return
  const { work = messagesToMany, part = delivery } = delivery
  const run = works.get(work)
  if (!run) throw new Error(`Nobody does ${work}`)
  if (await run(context, part as never) !== again) await deliveries.remove(id)
  else context.afterCommit(() => context.closing.aborted || settle(context, id))
}
