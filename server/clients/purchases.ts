import { z } from 'zod'
import { mutations } from '@/both/clients/mutations'
import type { SessionForm, VoucherForm } from '@/both/clients/vouchers'
import { dayInWords } from '@/server/agenda/shared/zones'
import { count, flag, id, instant, lastSeen, optional, shapeOf, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { runMutation, trainerMutation } from '@/server/platform/mutations'
import { NtfGeneric } from '@/server/platform/notices'
import type { Services } from '@/server/platform/services'
import { receiptLetter } from './letters'

/** Products that are offered to a single client, and session vouchers. */

const voucher = shapeOf<VoucherForm>()({
  name: text(500),
  sessions: z.string().regex(/^[1-9]\d{0,3}$/),
  expirationDate: z.union([z.literal(''), z.iso.date()]),
})
/** A voucher as it was stored. Older ones need not follow today's rules. */
const storedVoucher = z.object({ name: text(), sessions: text(), expirationDate: text() }).partial()
const session = shapeOf<SessionForm>()({ sessionDate: instant, comment: text(), professionalId: id })

export const purchaseMethods = {
  offerPrivateAddonToClient: trainerMutation([id, id], mutations.offerPrivateAddonToClient),
  removeOfferedAddon: trainerMutation([id, id], mutations.removeOfferedAddon),
  clearUnreadPurchases: trainerMutation([id], mutations.clearUnreadPurchases),
  addSessionVoucherToClient: trainerMutation([id, voucher], mutations.addSessionVoucherToClient),
  updateVoucher: trainerMutation([id, id, voucher.partial(), lastSeen(storedVoucher)], mutations.updateVoucher),
  sumOrSubtractSessionVoucherToClient: trainerMutation([id, id, count], mutations.sumOrSubtractSessionVoucherToClient),
  removeSessionVoucherToClient: trainerMutation([id, id], mutations.removeSessionVoucherToClient),
  redeemSessionVoucherToClient: method(
    'trainer',
    [id, id, z.union([session, count.positive()]), optional(flag), optional(id)],
    async (context, clientId, voucherId, given, tellsClient, sessionId) => {
      const { redeemSessionVoucherToClient } = mutations
      await runMutation(context, redeemSessionVoucherToClient, clientId, voucherId, given, tellsClient, sessionId)
      if (!tellsClient || typeof given === 'number') return
      // Comes after the answer, because the session counts even if its receipt fails.
      context.afterAnswer(() => sendReceipt(context, clientId, voucherId, given))
    },
  ),
}

/** Tells a client by push notification and by mail that a session of a voucher was redeemed. */
async function sendReceipt(
  services: Services,
  clientId: string,
  voucherId: string,
  session: SessionForm,
): Promise<void> {
  const client = await services.db.clients.get(clientId)
  const voucher = client?.subscriptionData.sessionVouchers?.find(({ id }) => id === voucherId)
  if (!client || !voucher) return
  const { professionalId } = client.subscriptionData
  const brand = await brandOfTeam(services, professionalId)
  const day = dayInWords('UTC', session.sessionDate)
  const redeemed = `Sesión ${voucher.consumedSessions} de ${voucher.sessions}, ${day}`
  const letter = receiptLetter(
    brand,
    client.personalData.name,
    [`Hemos anotado una sesión de tu bono «${voucher.name}».`, redeemed, session.comment],
    `${brand.address}/opciones-cliente`,
  )
  await NtfGeneric(services, client.userId, professionalId, voucher.name, redeemed, 'clientMore')
  await services.mail.send({ to: client.personalData.email, ...letter })
}
