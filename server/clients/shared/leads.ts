import type { New } from '@/both/platform/store'
import type { Lead } from '@/collections/guests'
import type { Professional } from '@/collections/professionals'
import type { Account } from '@/server/platform/database/documents'
import { inGroups } from '@/server/platform/database/parts'
import { brandOfTeam } from '@/server/platform/mail/brand'
import type { TransactionContext } from '@/server/platform/transaction'
import { leadLetter } from '../letters'

/** Those whom a studio had no free place for. Its page has promised them that the trainer will write. */

const mostInLetter = 100

export function tellOfLeads(
  context: TransactionContext, { _id, personalData }: Pick<Professional, '_id' | 'personalData'>, leads: New<Lead>[],
): void {
  context.afterAnswer(async () => {
    const brand = await brandOfTeam(context, _id)
    for (const group of inGroups(leads, mostInLetter)) {
      await context.mail.send({ to: personalData.email, ...leadLetter(brand, group, `${brand.address}/clientes`) })
    }
  })
}

/** An owner who has just confirmed his address hears of those who came before, when he got no such mail. */
export async function followLeads(context: TransactionContext, account: Account): Promise<void> {
  const { db } = context
  const owner = await db.professionals.findOne({ userId: account._id }, ['personalData.email'])
  if (!owner) return
  const untold = { professionalId: owner._id, isUntold: true } as const
  const leads = await db.leads.find(untold)
  if (!leads.length) return
  await db.leads.updateAll(untold, (lead) => void delete lead.isUntold)
  tellOfLeads(context, owner, leads.toSorted((one, other) => one.createdAt.localeCompare(other.createdAt)))
}
