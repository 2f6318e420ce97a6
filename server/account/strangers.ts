import { missing, oneOf } from '@/both/platform/selector'
import type { Document } from '@/collections/types'
import { batchesOf } from '@/server/platform/database/batches'
import type { ServerStored } from '@/server/platform/database/store'
import type { Job } from '@/server/platform/jobs'

const day = 24 * 3_600_000

/** Interrupted sign-ups, open invitations and requests for a place, each with the days for which they are kept. */
const strangers = [
  ['accounts', { roles: [], isPaying: missing }, 365],
  // The link lets anybody who has it see the team's clients, and no screen takes it back.
  ['guests', { type: 'collaborator', enrolledAt: missing }, 30],
  ['guests', { enrolledAt: missing }, 365],
  ['leads', {}, 365],
] as const

/** Deletes these records. The people have never joined, and no screen could delete them. */
export const forgetStrangers: Job = {
  at: '50 2 * * *',
  catchUpHours: 24,
  async run(services, due) {
    for (const [name, which, days] of strangers) {
      const end = new Date(due.getTime() - days * day).toISOString()
      const people: Pick<ServerStored<Document>, 'removeAll'> = services.db[name]
      for await (const batch of batchesOf<string>(services, name, `doc ->> 'createdAt'`)) {
        const old = batch.filter(({ found }) => found < end).map(({ id }) => id)
        if (old.length) await people.removeAll({ _id: oneOf(old), ...which })
      }
    }
  },
}
