import type { SessionForm } from '@/both/vouchers'
import { brandOfTeam } from '../mail/brand'
import { receiptLetter } from '../mail/letters'
import type { Services } from '../services'
import { operations } from './index'

/** Tells a client, on his phone and by mail, that a session of his voucher was redeemed. */
export async function sendReceipt(
  services: Services,
  clientId: string,
  voucherId: string,
  session: SessionForm,
): Promise<void> {
  const client = await services.db.clients.get(clientId)
  const voucher = client?.subscriptionData.sessionVouchers?.find(({ id }) => id === voucherId)
  if (!client || !voucher) return
  const brand = await brandOfTeam(services, client.subscriptionData.professionalId)
  const day = new Date(session.sessionDate).toLocaleDateString('es', { dateStyle: 'long', timeZone: 'UTC' })
  const redeemed = `Sesión ${voucher.consumedSessions} de ${voucher.sessions}, ${day}`
  const letter = receiptLetter(
    brand,
    client.personalData.name,
    [`Hemos anotado una sesión de tu bono «${voucher.name}».`, redeemed, session.comment],
    `${services.settings.ROOT_URL}/opciones-cliente`,
  )
  await operations.NtfGeneric(services, client.userId, brand.name, voucher.name, redeemed, 'clientMore')
  await services.mail.send({ to: client.personalData.email, ...letter })
}
