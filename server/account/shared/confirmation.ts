import type { Account } from '@/server/platform/database/documents/types'
import type { Context } from '@/server/platform/declare'
import { addressed, brandOfTeam } from '@/server/platform/mail/brand'
import type { Services } from '@/server/platform/services'
import { confirmationLetter } from '../letters'
import { emailKey } from './addresses'
import { lettersToStrangers } from './limits'

/**
 * Confirms that an address belongs to the person who has signed up with it. People can use Korvana before. But until
 * then the address gets only fixed mails, since it may be somebody else's.
 */

type Signing = Pick<Services, 'secretKey'>

const purpose = 'address'

/** Returns the proof that somebody has read a mail to this address: it is only sent there. */
export const proofOf = ({ secretKey }: Signing, email: string): string => secretKey.sign(purpose, emailKey(email))

export const proves = ({ secretKey }: Signing, email: string, proof = ''): boolean =>
  secretKey.isSigned(purpose, emailKey(email), proof)

/** Returns the account, and confirms its address if the proof is right. */
export async function confirmBy(
  services: Signing & Pick<Services, 'db'>, account: Account, proof?: string,
): Promise<Account> {
  if (!account.isUnconfirmed || !proves(services, account.email, proof)) return account
  return (await services.db.accounts.update(account._id, markConfirmed)) ?? account
}

export function markConfirmed(account: Account): void {
  delete account.isUnconfirmed
  delete account.formerEmail
}

/** Mails the link to confirm an address, or to take it back from somebody else who has signed up with it. */
export async function askToConfirm(
  services: Pick<Services, 'db' | 'mail' | 'settings' | 'secretKey'>, email: string,
): Promise<void> {
  const path = `/confirmar-email/${proofOf(services, email)}?${addressed(email)}`
  const link = services.settings.ROOT_URL + path
  await services.mail.send({ to: email, ...confirmationLetter(await brandOfTeam(services), link) })
}

/**
 * Asks somebody who has just signed up to confirm the address. Beyond the limit no mail is sent, and the account works
 * without: hundreds of invented addresses belong to strangers. There is no connection if the payment service has
 * completed the sign-up, and not the page.
 */
export async function greetNewcomer(
  services: Parameters<typeof askToConfirm>[0] & Pick<Services, 'limits'> & Partial<Pick<Context, 'connection'>>,
  email: string,
): Promise<void> {
  const { limits, connection } = services
  if (!connection || limits.admits(lettersToStrangers(connection.address))) await askToConfirm(services, email)
}
