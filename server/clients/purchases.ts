import { z } from 'zod'
import { bodies } from '@/both/clients/bodies'
import type { SessionForm, VoucherForm } from '@/both/clients/vouchers'
import { dayInWords } from '@/server/agenda/shared/zones'
import { count, flag, id, instant, optional, shapeOf, text } from '@/server/platform/arguments'
import { forTrainers, runBody } from '@/server/platform/bodies'
import { method } from '@/server/platform/declare'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { NtfGeneric } from '@/server/platform/notices'
import type { Services } from '@/server/platform/services'
import { receiptLetter } from './letters'

/** What a client is offered, and his vouchers of sessions. */

const voucher = shapeOf<VoucherForm>()({
  name: text(500),
  sessions: z.string().regex(/^[1-9]\d{0,3}$/),
  expirationDate: z.union([z.literal(''), z.iso.date()]),
})
const session = shapeOf<SessionForm>()({ sessionDate: instant, comment: text(), professionalId: id })

export const purchaseMethods = {
  offerPrivateAddonToClient: forTrainers([id, id], bodies.offerPrivateAddonToClient),
  removeOfferedAddon: forTrainers([id, id], bodies.removeOfferedAddon),
  clearUnreadPurchases: forTrainers([id], bodies.clearUnreadPurchases),
  addSessionVoucherToClient: forTrainers([id, voucher], bodies.addSessionVoucherToClient),
  updateVoucher: forTrainers([id, id, voucher.partial()], bodies.updateVoucher),
  sumOrSubtractSessionVoucherToClient: forTrainers([id, id, count], bodies.sumOrSubtractSessionVoucherToClient),
  removeSessionVoucherToClient: forTrainers([id, id], bodies.removeSessionVoucherToClient),
  redeemSessionVoucherToClient: method(
    'trainer',
    [id, id, z.union([session, count.positive()]), optional(flag)],
    async (context, clientId, voucherId, given, isTold) => {
      await runBody(context, bodies.redeemSessionVoucherToClient, clientId, voucherId, given)
      if (!isTold || typeof given === 'number') return
      // The session counts, whatever becomes of its receipt.
      context.afterAnswer(() => sendReceipt(context, clientId, voucherId, given))
    },
  ),
}

/** Tells a client, on his phone and by mail, that a session of his voucher was redeemed. */
async function sendReceipt(
  services: Services,
  clientId: string,
  voucherId: string,
  session: SessionForm,
): Promise<void> {
  const client = await services.db.clients.get(clientId)
  const voucher = client?.subscriptionData.sessionVouchers?.find(({ id }) => id === voucherId)
  if (!client || !voucher) return
  const brand = await brandOfTeam(services, client.subscriptionData.professionalId)
  const day = dayInWords('UTC', session.sessionDate)
  const redeemed = `Sesión ${voucher.consumedSessions} de ${voucher.sessions}, ${day}`
  const letter = receiptLetter(
    brand,
    client.personalData.name,
    [`Hemos anotado una sesión de tu bono «${voucher.name}».`, redeemed, session.comment],
    `${brand.address}/opciones-cliente`,
  )
  await NtfGeneric(services, client.userId, brand.name, voucher.name, redeemed, 'clientMore')
  await services.mail.send({ to: client.personalData.email, ...letter })
}
