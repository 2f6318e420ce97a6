import { missing, oneOf } from '@/both/platform/selector'
import type { Document } from '@/collections/types'
import { batchesOf } from '@/server/platform/database/batches'
import type { ServerStored } from '@/server/platform/database/store'
import type { Job } from '@/server/platform/jobs'

const keptFor = 365 * 24 * 3_600_000

/** Interrupted sign-ups, invitations that nobody has accepted, and requests for a place. */
const strangers = [
  ['accounts', { roles: [], isPaying: missing }], ['guests', { enrolledAt: missing }], ['leads', {}],
] as const

/** Deletes these records after a year. The people have never joined, and no screen could delete them. */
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
