import type { ClientSubscription, SessionVoucher, VoucherRedemption } from '@/collections/clients'
import { now } from '@/collections/types'
import { fullName } from '../people'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { changePurchases } from './purchases'

/** What a trainer types of a voucher. */
export type VoucherForm = Pick<SessionVoucher, 'name' | 'sessions' | 'expirationDate'>

/** What a trainer says of a session: its day, a comment, and who gave it. */
export type SessionForm = Pick<VoucherRedemption, 'sessionDate' | 'comment' | 'professionalId'>

type NamedSession = Omit<VoucherRedemption, 'sessionNumber'>

const add = changePurchases((subscription, voucher: SessionVoucher) => {
  subscription.sessionVouchers = [voucher, ...(subscription.sessionVouchers ?? [])]
})

function voucherOf({ sessionVouchers }: ClientSubscription, voucherId: string): SessionVoucher {
  const voucher = sessionVouchers?.find(({ id }) => id === voucherId)
  if (!voucher) throw new Refusal('Este bono ya no existe.')
  return voucher
}

/** With more sessions used than it has, a voucher could neither be redeemed nor count as used up. */
function rewrite(voucher: SessionVoucher, change: Partial<SessionVoucher>): void {
  const { sessions, consumedSessions } = { ...voucher, ...change }
  if (consumedSessions > Number(sessions)) throw new Refusal('Un bono no puede tener menos sesiones que las canjeadas.')
  Object.assign(voucher, change, { updatedAt: now() })
}

/** Trainers who redeem a session at once each count. */
const redeem = changePurchases((subscription, voucherId: string, session: NamedSession) => {
  const voucher = voucherOf(subscription, voucherId)
  const { consumedSessions, sessions, redeemDates = [] } = voucher
  if (consumedSessions >= Number(sessions)) throw new Refusal('Este bono ya no tiene sesiones disponibles.')
  voucher.consumedSessions++
  voucher.redeemDates = [...redeemDates, { ...session, sessionNumber: voucher.consumedSessions }]
})

/** Trainers who take back the same session, which is the last, take back one. */
const takeBack = changePurchases((subscription, voucherId: string, sessionNumber: number) => {
  const voucher = voucherOf(subscription, voucherId)
  if (sessionNumber > voucher.consumedSessions) return
  if (sessionNumber < voucher.consumedSessions) throw new Refusal('Ya se ha canjeado otra sesión de este bono.')
  voucher.consumedSessions--
  voucher.redeemDates = voucher.redeemDates?.slice(0, -1)
})

/** Collaborators give their own sessions; the owner of a team says who of it gave one. */
async function named({ db, caller }: MutationContext, session: SessionForm): Promise<NamedSession> {
  const trainer = await db.professionals.get(session.professionalId)
  const isOwn = trainer?._id === caller.trainerId
  const isOfTeam = caller.role === 'professional' && trainer?.subscriptionData.teamProfessional === caller.teamId
  if (!trainer || !(isOwn || isOfTeam)) throw new Refusal('Este entrenador no es de tu equipo.')
  return { ...session, profName: fullName(trainer) }
}

export const voucherMutations = {
  addSessionVoucherToClient: (context: MutationContext, clientId: string, form: VoucherForm): Promise<1> =>
    add(context, clientId, {
      ...form,
      id: context.newId(),
      consumedSessions: 0,
      visibleToClients: true,
      createdAt: now(),
      updatedAt: now(),
    }),

  /** What is not given stays as it is. */
  updateVoucher: changePurchases((subscription, voucherId: string, changes: Partial<VoucherForm>) =>
    rewrite(voucherOf(subscription, voucherId), changes)),

  /** Sets how many sessions are used, without saying which. */
  sumOrSubtractSessionVoucherToClient: changePurchases((subscription, voucherId: string, consumedSessions: number) =>
    rewrite(voucherOf(subscription, voucherId), { consumedSessions })),

  removeSessionVoucherToClient: changePurchases((subscription, voucherId: string) => {
    subscription.sessionVouchers = subscription.sessionVouchers?.filter(({ id }) => id !== voucherId)
  }),

  /** Redeems a session, or takes back the one with this number. */
  redeemSessionVoucherToClient: async (
    context: MutationContext, clientId: string, voucherId: string, given: SessionForm | number,
  ) =>
    typeof given === 'number'
      ? takeBack(context, clientId, voucherId, given)
      : redeem(context, clientId, voucherId, await named(context, given)),
}
