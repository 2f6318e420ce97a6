import type { SessionVoucher } from '@/collections/clients'
import { daysFromNow } from '@/server/demo/days'
import { deed, place, type Read, type StormArea } from '../act'

/** Sessions that a client has paid ahead: several trainers redeem the last one at the same moment. */

const vouchersOf = (read: Read, id?: string): (SessionVoucher & { clientId: string })[] =>
  read('clients').flatMap(({ _id: clientId, subscriptionData: { sessionVouchers = [] } }) =>
    (id && id !== clientId ? [] : sessionVouchers.map((voucher) => ({ ...voucher, clientId }))))

const vouchers = place<{ clientId: string }>(
  (read) => vouchersOf(read).map(({ id, clientId }) => ({ id, clientId })),
  ({ clientId }, _, reaches) => reaches(clientId),
)

const redemptions = place<{ clientId: string }>(
  (read) => vouchersOf(read).flatMap(({ redeemDates = [], clientId }) =>
    redeemDates.map(({ id }) => ({ id, clientId }))),
  ({ clientId }, _, reaches) => reaches(clientId),
)

const trainers = ['owner', 'collaborator'] as const

export const area: StormArea = {
  acts: {
    'gives a client a voucher': {
      by: trainers,
      does({ client, read }) {
        if (vouchersOf(read, client.id).some(({ consumedSessions }) => !consumedSessions)) return undefined
        const form = { name: 'Bono', sessions: '2', expirationDate: '' }
        return deed('addSessionVoucherToClient', [client.id, form], { in: vouchers })
      },
    },
    'redeems a session': {
      by: trainers,
      does({ me, client, read }) {
        const [voucher] = vouchersOf(read, client.id)
        const session = { sessionDate: daysFromNow(0), comment: '', professionalId: me.id }
        return voucher && deed('redeemSessionVoucherToClient', [
          client.id, voucher.id, session, true, undefined,
        ], { in: redemptions })
      },
      refusals: /no tiene sesiones disponibles/,
    },
    'takes a session back': {
      by: trainers,
      does({ client, read }) {
        const [voucher] = vouchersOf(read, client.id)
        const removes = voucher?.redeemDates?.at(-1)
        return removes && deed('redeemSessionVoucherToClient', [
          client.id, voucher!.id, removes.sessionNumber, undefined, removes.id,
        ], { removes })
      },
      refusals: /Ya se ha canjeado otra/,
    },
  },

  end({ clients }) {
    const all = clients.flatMap(({ subscriptionData }) => subscriptionData.sessionVouchers ?? [])
    const wrong = all.filter(({ sessions, consumedSessions, redeemDates = [] }) =>
      consumedSessions !== redeemDates.length || consumedSessions > Number(sessions))
    if (wrong.length) throw new Error(`Vouchers that do not tell how often they were used: ${JSON.stringify(wrong)}`)
  },
}
