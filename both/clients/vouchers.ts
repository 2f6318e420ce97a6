import type { ClientSubscription, SessionVoucher, VoucherRedemption } from '@/collections/clients'
import type { Instant } from '@/collections/types'
import { storedName } from '../people'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { ownChanges } from '../platform/versions'
import { changePurchases } from './purchases'

/** The fields of a voucher that a trainer fills in. */
export type VoucherForm = Pick<SessionVoucher, 'name' | 'sessions' | 'expirationDate'>

/** The fields of a redeemed session that a trainer fills in: its day, a comment, and who gave it. */
export type SessionForm = Pick<VoucherRedemption, 'sessionDate' | 'comment' | 'professionalId'>

type NamedSession = Omit<VoucherRedemption, 'sessionNumber'>

/** True if the entry is there already, as when a page replays a call whose effect has arrived before the answer. */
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

/** The kind is `recordGone`, as for a deleted voucher: the form of a used-up one cannot be opened again either. */
const usedUp = () => new Refusal('Este bono ya no tiene sesiones disponibles.', 'recordGone')

/** Changes a voucher. Refuses fewer sessions than were used: it could neither be redeemed nor count as used up. */
const rewrite = changePurchases((
  subscription, voucherId: string, at: Instant, written: Partial<SessionVoucher>, known?: Partial<VoucherForm> | null,
) => {
  const voucher = voucherOf(subscription, voucherId)
  const change = ownChanges(voucher, written, known)
  const { sessions, consumedSessions } = { ...voucher, ...change }
  if (consumedSessions > Number(sessions)) throw new Refusal('Un bono no puede tener menos sesiones que las canjeadas.')
  Object.assign(voucher, change, { updatedAt: at })
})

/** Redeems a session. If two trainers do so at the same time, both sessions count. */
const redeem = changePurchases((subscription, voucherId: string, session: NamedSession) => {
  const voucher = voucherOf(subscription, voucherId)
  const { consumedSessions, sessions, redeemDates = [] } = voucher
  if (has(redeemDates, session)) return
  if (consumedSessions >= Number(sessions)) throw usedUp()
  voucher.consumedSessions++
  voucher.redeemDates = [...redeemDates, { ...session, sessionNumber: voucher.consumedSessions }]
})

/**
 * Takes back the last session. If two trainers take back the same one, it is taken back once. Pages of the previous
 * version send only its number, as do pages that show a session without an id.
 */
const takeBack = changePurchases((subscription, voucherId: string, sessionNumber: number, id?: string) => {
  const voucher = voucherOf(subscription, voucherId)
  const { consumedSessions, redeemDates } = voucher
  const isLast = id ? redeemDates?.at(-1)?.id === id : sessionNumber === consumedSessions
  // The session was taken back already.
  if (!isLast && sessionNumber > consumedSessions) return
  if (!isLast) throw new Refusal('Ya se ha canjeado otra sesión de este bono.')
  voucher.consumedSessions--
  voucher.redeemDates = redeemDates?.slice(0, -1)
})

/** Adds the trainer's name to a session. Collaborators enter only their own sessions, owners those of their team. */
async function named(
  { db, caller, newId, isOptimistic }: MutationContext, session: SessionForm,
): Promise<NamedSession> {
  const trainer = await db.professionals.get(session.professionalId)
  const isOwn = trainer?._id === caller.trainerId
  const isOfTeam = caller.role === 'professional' && trainer?.subscriptionData.teamProfessional === caller.teamId
  // An owner's page may lack the colleague's record. The name then comes with the answer.
  if (!isOwn && !isOfTeam && !isOptimistic) throw new Refusal('Este entrenador no es de tu equipo.')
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

  /** Changes only the given fields. */
  updateVoucher: (
    context: MutationContext, clientId: string, voucherId: string, written: Partial<VoucherForm>,
    known?: Partial<VoucherForm> | null,
  ) => rewrite(context, clientId, voucherId, context.at, written, known),

  /** Sets the number of used sessions, without saying which sessions these were. */
  sumOrSubtractSessionVoucherToClient: (
    context: MutationContext, clientId: string, voucherId: string, consumedSessions: number,
  ) => rewrite(context, clientId, voucherId, context.at, { consumedSessions }),

  removeSessionVoucherToClient: changePurchases((subscription, voucherId: string) => {
    subscription.sessionVouchers = subscription.sessionVouchers?.filter(({ id }) => id !== voucherId)
  }),

  /** Redeems a session. If `given` is a number, takes back the session with this number and `id`, if it has one. */
  redeemSessionVoucherToClient: async (
    context: MutationContext, clientId: string, voucherId: string, given: SessionForm | number, _tellsClient?: boolean,
    id?: string,
  ) =>
    typeof given === 'number'
      ? takeBack(context, clientId, voucherId, given, id)
      : redeem(context, clientId, voucherId, await named(context, given)),
}
