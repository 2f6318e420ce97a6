import type { Lead } from '@/collections/guests'
import { inGroups } from '@/server/platform/groups'
import { limit } from '@/server/platform/limits/limits'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { transaction, type TransactionContext } from '@/server/platform/transaction'
import { leadLetter } from '../letters'

/** Leads: people for whom a studio had no free place. Its page has promised them that the trainer will write. */

/** Mails about leads. Strangers can invent many, so the trainer is told of most of them together, the next morning. */
const letters = limit('letters about leads', {
  most: 10, per: 'day', reason: 'Has recibido muchos correos sobre quienes esperan una plaza.',
})
const mostInLetter = 100

/** Mails an owner about leads that they do not know of yet, unless their address is still unconfirmed. */
export function tellOfLeads(context: TransactionContext, ownerId: string): void {
  const { db, limits, mail } = context
  context.afterAnswer(async () => {
    const owner = await db.professionals.get(ownerId, ['userId', 'personalData.email'])
    const account = owner && (await db.accounts.get(owner.userId, ['isUnconfirmed']))
    if (!account || account.isUnconfirmed) return
    if (!(await db.leads.count(untoldOf(ownerId))) || !limits.admits(letters(ownerId))) return
    const brand = await brandOfTeam(context, ownerId)
    for (const leads of inGroups(await takeUntold(context, ownerId), mostInLetter)) {
      await mail.send({ to: owner.personalData.email, ...leadLetter(brand, leads, `${brand.address}/clientes`) })
    }
  })
}

const untoldOf = (ownerId: string) => ({ professionalId: ownerId, isUntold: true }) as const

/** Takes the leads of which the owner has not been told. The lock gives them to only one of several calls. */
const takeUntold = (context: TransactionContext, ownerId: string): Promise<Lead[]> =>
  transaction(context, async ({ db, lock }) => {
    await lock(`leads ${ownerId}`)
    const leads = await db.leads.find(untoldOf(ownerId))
    await db.leads.updateAll(untoldOf(ownerId), (lead) => void delete lead.isUntold)
    return leads.toSorted((one, other) => one.createdAt.localeCompare(other.createdAt))
  })
