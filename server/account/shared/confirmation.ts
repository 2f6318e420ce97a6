import type { Account } from '@/server/platform/database/documents/types'
import type { Context } from '@/server/platform/declare'
import { addressed, brandOfTeam } from '@/server/platform/mail/brand'
import type { Services } from '@/server/platform/services'
import { confirmationLetter } from '../letters'
import { emailKey } from './addresses'
import { lettersToStrangers } from './limits'

/**
 * Whether an address is its account's own. Nobody waits for that to begin; but whoever signs up with somebody else's
 * address has mails sent to her, so until then it gets fixed letters only.
 */

type Signing = Pick<Services, 'secretKey'>

const purpose = 'address'

/** Stands in mails to this address alone: whoever presents it has read one. */
export const proofOf = ({ secretKey }: Signing, email: string): string => secretKey.sign(purpose, emailKey(email))

export const proves = ({ secretKey }: Signing, email: string, proof = ''): boolean =>
  secretKey.isSigned(purpose, emailKey(email), proof)

/** The account, confirmed from now on if the proof is that of its address. */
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

/** Mails the link with which the address is confirmed, or taken back from whoever has signed it up. */
export async function askToConfirm(
  services: Pick<Services, 'db' | 'mail' | 'settings' | 'secretKey'>, email: string,
): Promise<void> {
  const path = `/confirmar-email/${proofOf(services, email)}?${addressed(email)}`
  const link = services.settings.ROOT_URL + path
  await services.mail.send({ to: email, ...confirmationLetter(await brandOfTeam(services), link) })
}

/**
 * For whoever has just signed up. Hundreds of made-up addresses are strangers': beyond the limit nobody is written to,
 * and the account can do without. Who comes from the payment service has no page.
 */
export async function greetNewcomer(
  services: Parameters<typeof askToConfirm>[0] & Pick<Services, 'limits'> & Partial<Pick<Context, 'connection'>>,
  email: string,
): Promise<void> {
  const { limits, connection } = services
  if (!connection || limits.admits(lettersToStrangers(connection.address))) await askToConfirm(services, email)
}
