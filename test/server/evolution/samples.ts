import { picture } from '../files/samples'
import type { MethodSamples, Own } from '../rights/sample'
import { longAgo } from '../team'

const task = ({ insert, client, secret }: Own, type: 'bodyStats' | 'bodyPhoto') =>
  insert('calEvents', { type, clientId: client.id, title: secret, date: longAgo, completed: false, removed: false })

const photo = (own: Own) => picture(own, 'bodyPhoto', { clientId: own.client.id })

const measured = {
  chest: '', neck: '', shoulders: '', waist: '70', hips: '', leftBiceps: '', rightBiceps: '', leftForearm: '',
  rightForearm: '', leftThigh: '', rightThigh: '', leftCalf: '', rightCalf: '', metrics: {},
}

export const methods: MethodSamples = {
  newBodyStats: { by: 'member', args: async (own) => [own.client.id, await task(own, 'bodyStats'), measured] },
  newPhotosForClient: {
    by: 'member',
    args: async (own) =>
      [own.client.id, await photo(own), await photo(own), await photo(own), await task(own, 'bodyPhoto')],
  },
  removeCheckForClient: { by: 'member', args: ({ client }) => [client.id, longAgo] },
  removePhotosForClient: { by: 'member', args: ({ client }) => [client.id, longAgo] },
}
