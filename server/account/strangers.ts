import { missing, oneOf } from '@/both/platform/selector'
import type { Document } from '@/collections/types'
import { batchesOf } from '@/server/platform/database/batches'
import type { ServerStored } from '@/server/platform/database/store'
import type { Job } from '@/server/platform/jobs'

const keptFor = 365 * 24 * 3_600_000

/** Sign-ups that broke off, invitations that nobody has followed, and requests for a place. */
const strangers = [
  ['accounts', { roles: [], isPaying: missing }], ['guests', { enrolledAt: missing }], ['leads', {}],
] as const

/** They never became anybody here, and no screen could remove them. */
export const forgetStrangers: Job = {
  at: '50 2 * * *',
  catchUpHours: 24,
  async run(services, due) {
    const end = new Date(due.getTime() - keptFor).toISOString()
    for (const [name, which] of strangers) {
      const people: Pick<ServerStored<Document>, 'removeAll'> = services.db[name]
      for await (const batch of batchesOf<string>(services, name, `doc ->> 'createdAt'`)) {
        const old = batch.filter(({ found }) => found < end).map(({ id }) => id)
        if (old.length) await people.removeAll({ _id: oneOf(old), ...which })
      }
    }
  },
}
