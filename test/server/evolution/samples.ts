import { bodyWeightId, eachGirth } from '@/both/evolution/metrics'
import { picture } from '../files/samples'
import type { MethodSamples, Own } from '../rights/sample'
import { longAgo } from '../team'

const task = ({ insert, client, secret }: Own, type: 'bodyStats' | 'bodyPhoto') =>
  insert('calEvents', { type, clientId: client.id, title: secret, date: longAgo, completed: false, removed: false })

const photo = (own: Own) => picture(own, 'bodyPhoto', { clientId: own.client.id })

const measured = { ...eachGirth(''), waist: '70', metrics: {} }

async function metric({ db, client }: Own): Promise<string> {
  await db.clients.update(client.id, ({ evolution }) => void evolution.metrics.push({ id: 'fat', name: '', unit: '%' }))
  return 'fat'
}

/** Stores an entry, and returns the id by which it can be removed. */
async function entered({ db, client, newId }: Own, list: 'checks' | 'photos'): Promise<string> {
  const entry = { ...measured, id: newId(), date: longAgo }
  await db.clients.update(client.id, ({ evolution }) => void (evolution[list] = [entry]))
  return entry.id
}

/** An entry that is not found is not an error, since two devices may remove the same one. */
const ignores = 'The entry is looked for among those of the client'

export const methods: MethodSamples = {
  newBodyStats: { by: 'member', args: async (own) => [own.client.id, await task(own, 'bodyStats'), measured] },
  newPhotosForClient: {
    by: 'member',
    args: async (own) =>
      [own.client.id, await photo(own), await photo(own), await photo(own), await task(own, 'bodyPhoto')],
  },
  removeCheckForClient: {
    by: 'member',
    args: async (own) => [own.client.id, longAgo, undefined, await entered(own, 'checks')],
    ignores,
  },
  removePhotosForClient: {
    by: 'member', args: async (own) => [own.client.id, longAgo, await entered(own, 'photos')], ignores,
  },
  newMetricForClient: {
    by: 'trainer',
    args: ({ client }) => [client.id, { name: 'Grasa', goal: '18', unit: '%', current: '' }],
  },
  updateMetricGoal: { by: 'trainer', args: ({ client }) => [client.id, '65', { id: bodyWeightId }] },
  removeMetricForClient: { by: 'trainer', args: async (own) => [own.client.id, await metric(own)] },
  updateGoal: { by: 'trainer', args: ({ client }) => [client.id, 'Va bien'] },
}
