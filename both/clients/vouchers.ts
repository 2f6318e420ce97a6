import type { ClientSubscription, SessionVoucher, VoucherRedemption } from '@/collections/clients'
import type { Instant } from '@/collections/types'
import { storedName } from '../people'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { ownChanges } from '../platform/versions'
import { changePurchases } from './purchases'

/** What a trainer types of a voucher. */
export type VoucherForm = Pick<SessionVoucher, 'name' | 'sessions' | 'expirationDate'>

/** What a trainer says of a session: its day, a comment, and who gave it. */
export type SessionForm = Pick<VoucherRedemption, 'sessionDate' | 'comment' | 'professionalId'>

type NamedSession = Omit<VoucherRedemption, 'sessionNumber'>

/** The page may have heard what a call did, and not yet its answer: what is there already changes nothing. */
const has = (list: readonly { id?: string }[], { id }: { id?: string }) => list.some((each) => each.id === id)

const add = changePurchases((subscription, voucher: SessionVoucher) => {
  const { sessionVouchers = [] } = subscription
  if (!has(sessionVouchers, voucher)) subscription.sessionVouchers = [voucher, ...sessionVouchers]
})

function voucherOf({ sessionVouchers }: ClientSubscription, voucherId: string): SessionVoucher {
  const voucher = sessionVouchers?.find(({ id }) => id === voucherId)
  if (!voucher) throw new Refusal('Este bono ya no existe.', 'recordGone')
  return voucher
}

/** Its form can no more be opened than that of one that is gone. */
const usedUp = () => new Refusal('Este bono ya no tiene sesiones disponibles.', 'recordGone')

/** With more sessions used than it has, a voucher could neither be redeemed nor count as used up. */
const rewrite = changePurchases((
  subscription, voucherId: string, at: Instant, written: Partial<SessionVoucher>, known?: Partial<VoucherForm> | null,
) => {
  const voucher = voucherOf(subscription, voucherId)
  const change = ownChanges(voucher, written, known)
  const { sessions, consumedSessions } = { ...voucher, ...change }
  if (consumedSessions > Number(sessions)) throw new Refusal('Un bono no puede tener menos sesiones que las canjeadas.')
  Object.assign(voucher, change, { updatedAt: at })
})

/** Trainers who redeem a session at once each count. */
const redeem = changePurchases((subscription, voucherId: string, session: NamedSession) => {
  const voucher = voucherOf(subscription, voucherId)
  const { consumedSessions, sessions, redeemDates = [] } = voucher
  if (has(redeemDates, session)) return
  if (consumedSessions >= Number(sessions)) throw usedUp()
  voucher.consumedSessions++
  voucher.redeemDates = [...redeemDates, { ...session, sessionNumber: voucher.consumedSessions }]
})

/**
 * Trainers who take back the same session, which is the last, take back one. Pages of the version before know it by its
 * number alone, as do those that show a session without an id.
 */
const takeBack = changePurchases((subscription, voucherId: string, sessionNumber: number, id?: string) => {
  const voucher = voucherOf(subscription, voucherId)
  const { consumedSessions, redeemDates } = voucher
  const isLast = id ? redeemDates?.at(-1)?.id === id : sessionNumber === consumedSessions
  if (!isLast && sessionNumber > consumedSessions) return
  if (!isLast) throw new Refusal('Ya se ha canjeado otra sesión de este bono.')
  voucher.consumedSessions--
  voucher.redeemDates = redeemDates?.slice(0, -1)
})

/** Collaborators give their own sessions; the owner of a team says who of it gave one. */
async function named({ db, caller, newId }: MutationContext, session: SessionForm): Promise<NamedSession> {
  const trainer = await db.professionals.get(session.professionalId)
  const isOwn = trainer?._id === caller.trainerId
  const isOfTeam = caller.role === 'professional' && trainer?.subscriptionData.teamProfessional === caller.teamId
  if (!trainer || !(isOwn || isOfTeam)) throw new Refusal('Este entrenador no es de tu equipo.')
  return { ...session, id: newId(), profName: storedName(trainer) }
}

export const voucherMutations = {
  addSessionVoucherToClient: (context: MutationContext, clientId: string, form: VoucherForm): Promise<1> =>
    add(context, clientId, {
      ...form,
      id: context.newId(),
      consumedSessions: 0,
      visibleToClients: true,
      createdAt: context.at,
      updatedAt: context.at,
    }),

  /** What is not given stays as it is. */
  updateVoucher: (
    context: MutationContext, clientId: string, voucherId: string, written: Partial<VoucherForm>,
    known?: Partial<VoucherForm> | null,
  ) => rewrite(context, clientId, voucherId, context.at, written, known),

  /** Sets how many sessions are used, without saying which. */
  sumOrSubtractSessionVoucherToClient: (
    context: MutationContext, clientId: string, voucherId: string, consumedSessions: number,
  ) => rewrite(context, clientId, voucherId, context.at, { consumedSessions }),

  removeSessionVoucherToClient: changePurchases((subscription, voucherId: string) => {
    subscription.sessionVouchers = subscription.sessionVouchers?.filter(({ id }) => id !== voucherId)
  }),

  /** Redeems a session, or takes back the one with this number and, where it has one, this id. */
  redeemSessionVoucherToClient: async (
    context: MutationContext, clientId: string, voucherId: string, given: SessionForm | number, _isTold?: boolean,
    id?: string,
  ) =>
    typeof given === 'number'
      ? takeBack(context, clientId, voucherId, given, id)
      : redeem(context, clientId, voucherId, await named(context, given)),
}
