import { eachGirth } from '@/both/evolution/metrics'
import type { MeasurementCheck } from '@/collections/evolution'
import { deed, place, type StormArea } from '../act'

const checks = place<MeasurementCheck & { clientId: string }>(
  (read) => read('clients').flatMap(({ _id, evolution }) =>
    (evolution?.checks ?? []).map((check) => ({ ...check, clientId: _id }))),
  ({ clientId }, _, reaches) => reaches(clientId),
)

const today = new Date().toISOString()
const anybody = ['owner', 'collaborator', 'client'] as const

export const area: StormArea = {
  acts: {
    'measures': {
      by: anybody,
      does({ client, luck }) {
        const measured = { ...eachGirth(''), waist: String(60 + Math.floor(40 * luck())), metrics: {} }
        return deed('newBodyStats', [client.id, false, measured, today, 'Europe/Madrid'], { in: checks })
      },
    },
    'takes out a measurement': {
      by: anybody,
      does({ client, read, oneOf }) {
        const { evolution } = read('clients').find(({ _id }) => _id === client.id) ?? {}
        const removes = oneOf(evolution?.checks ?? [])
        return removes
          && deed('removeCheckForClient', [client.id, removes.date, 'Europe/Madrid', removes.id], { removes })
      },
    },
  },
}
