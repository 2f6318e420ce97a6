import type { SessionVoucher } from '@/collections/clients'
import { daysFromNow } from '@/server/demo/days'
import { mailsTo } from '../../../mails'
import { deed, place, type Read, type StormArea } from '../act'
import { describeEntry } from '../diary'

/** Vouchers for sessions that were paid in advance. Several trainers redeem the last session at the same moment. */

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
/** The refusal for a voucher that the page of its trainer shows, but that the server has not accepted. */
const neverGiven = 'Este bono ya no existe'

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
      does({ me, mark, client, read }) {
        const [voucher] = vouchersOf(read, client.id)
        const session = { sessionDate: daysFromNow(0), comment: mark, professionalId: me.id }
        return voucher && deed('redeemSessionVoucherToClient', [
          client.id, voucher.id, session, true, undefined,
        ], { in: redemptions })
      },
      refusals: new RegExp(`no tiene sesiones disponibles|${neverGiven}`),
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
      refusals: new RegExp(`Ya se ha canjeado otra|${neverGiven}`),
    },
  },

  end({ clients }, _, { services: { settings } }, entries) {
    const all = clients.flatMap(({ subscriptionData }) => subscriptionData.sessionVouchers ?? [])
    const wrong = all.filter(({ sessions, consumedSessions, redeemDates = [] }) =>
      consumedSessions !== redeemDates.length || consumedSessions > Number(sessions))
    if (wrong.length) throw new Error(`Vouchers that do not tell how often they were used: ${JSON.stringify(wrong)}`)

    const receipts = clients.flatMap(({ personalData: { email } }) => mailsTo(email, settings.DATA_DIR))
      .filter(({ subject }) => subject.includes('canjeado'))
    // A receipt is missing if the server has died before it was stored. Copies with the same id are shown as one.
    const idsOf = (mark: string) => new Set(receipts.flatMap(({ id, body }) => (body.includes(mark) ? id : [])))
    const amiss = entries.filter(({ mark, outcome }) => idsOf(mark).size > Number(outcome === 'confirmed'))
    if (amiss.length) throw new Error(`Receipts for nothing, or written twice:\n${amiss.map(describeEntry).join('\n')}`)
  },
}
