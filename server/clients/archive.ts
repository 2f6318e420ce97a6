import { isBookable } from '@/both/agenda/booking'
import { isToCome, longestHours } from '@/both/agenda/held'
import { isRenewed } from '@/both/payments/renewal'
import { Refusal } from '@/both/platform/caller'
import { containing, from, not, oneOf, type Selector } from '@/both/platform/selector'
import { clientOf } from '@/both/rights'
import type { Client } from '@/collections/clients'
import type { LiveSession } from '@/collections/sessions'
import { type Document, now } from '@/collections/types'
import { invitationsTo, requestsFrom } from '@/server/account/shared/invitations'
import { returnPlaces, settlePlaces } from '@/server/agenda/shared/sessions'
import { endConversationsOf } from '@/server/chat/shared/leaving'
import { expectNoPurchase, forgetCards, settleCardSubscription } from '@/server/payments/shared/leaving'
import { reviewCompliance } from '@/server/planning/shared/compliance'
import { id } from '@/server/platform/arguments'
import type { ServerStored } from '@/server/platform/database/store'
import { type MemberContext, method } from '@/server/platform/declare'
import { removeFiles } from '@/server/platform/files/folder'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { removeMailsTo } from '@/server/platform/mail/files'
import { again, outboxWork } from '@/server/platform/outbox'
import { transaction } from '@/server/platform/transaction'
import { updateClientConversations } from './conversations'
import { farewellLetter } from './letters'
import { changeClient } from './shared/change'
import { gatherClientTags } from './shared/teamClients'

/** Archives, reactivates and deletes clients. Only archived ones can be deleted. */

export const archiveMethods = {
  archiveClient: method('trainer', [id], async (context, clientId) => {
    const settled = await clientOf(context.db, context.caller, clientId)
    expectNoRenewal(settled)
    // Otherwise the failed charge would be retried, for time that the client can no longer use.
    if (settled.subscriptionData.status === 'past_due') await settleCardSubscription(context, settled)
    await transaction(context, async () => {
      const archived = await changeClient(context, clientId, (client) => {
        expectNoRenewal(client)
        client.subscriptionData.archived = true
        client.updatedAt = now()
      })
      await updateClientConversations(context, archived)
      await giveUpPlaces(context, archived)
    })
  }),

  /**
   * Reactivates a client, with the former trainers and with the lost places that are still free. Compliance is
   * recalculated, since the nightly job skips archived clients.
   */
  reactivateClient: method('trainer', [id], async (context, clientId) => {
    const active = await changeClient(context, clientId, (client) => {
      delete client.subscriptionData.archived
      client.updatedAt = now()
    })
    await updateClientConversations(context, active)
    await returnPlaces(context, active)
    reviewCompliance(context, [clientId])
  }),

  deleteClient: method('trainer', [id], deleteClient, { unordered: true }),
}

/** Deletes an archived client with all their data. */
export async function deleteClient(context: MemberContext, clientId: string): Promise<void> {
  const { db } = context
  const settled = await changeClient(context, clientId, expectArchived)
  await settleCardSubscription(context, settled)
  await transaction(context, async () => {
    // Checked again while the record is locked, so that nobody reactivates the client before the deletion.
    const client = await changeClient(context, clientId, expectArchived)
    await expectNoPurchase(context, client, settled)
    const account = await db.accounts.get(client.userId, ['email', 'isUnconfirmed'])
    await db.accounts.remove(client.userId)
    await removeBelongings(context, client)
    await removeFirstContacts(context, client)
    await forgetCards(context, client)
    await db.clients.remove(clientId)
    context.afterCommit(() => removeMailsTo(context, [client.personalData.email, account?.email]))
    if (account && !account.isUnconfirmed) await sayGoodbye(context, client, account.email)
    if (client.tags?.length) await gatherClientTags(context, client.subscriptionData.professionalId)
  })
}

/** Sends the farewell mail. Only a fixed text may go there, because the address belongs to no account by then. */
async function sayGoodbye(context: MemberContext, { subscriptionData }: Client, to: string): Promise<void> {
  const brand = await brandOfTeam(context, subscriptionData.professionalId)
  context.afterAnswer(() => context.mail.send({ to, ...farewellLetter(brand, context.settings.SUPPORT_EMAIL) }))
}

/** Refuses if the plan renews itself: an archived client would go on paying for what they cannot use. */
function expectNoRenewal({ subscriptionData }: Client): void {
  if (!isRenewed(subscriptionData)) return
  throw new Refusal('El plan de este cliente se renueva por sí solo. Cancela antes su renovación.')
}

function expectArchived({ subscriptionData }: Client): void {
  if (!subscriptionData.archived) throw new Refusal('Archiva primero a este cliente.')
}

const sessionsOf = ({ _id, subscriptionData }: Client): Selector<LiveSession> =>
  ({ team: subscriptionData.professionalId, participants: containing(_id) })

/**
 * Gives up the places in sessions that others could book, since an archived client neither comes nor can cancel. Such a
 * client may also be a stranger, who must not learn any more where the others meet.
 */
async function giveUpPlaces(context: MemberContext, client: Client): Promise<void> {
  const since = new Date(Date.now() - longestHours * 3_600_000).toISOString()
  const recent = { ...sessionsOf(client), date: from(since), removed: not(true) }
  const sessions = await context.db.liveSessions.find(recent, ['public', 'tags', 'date', 'duration'])
  const left = sessions.filter((session) => isBookable(session) && isToCome(session, now())).map(({ _id }) => _id)
  await settlePlaces(context, client, left)
}

/**
 * The collections with documents of a client, each with the field that names the client. Up to a million documents are
 * deleted in parts, so that others get their turn.
 */
const ownedDocuments = [
  ['uploads', 'file.meta.clientId'], ['uploads', 'file.meta.from'], ['uploads', 'file.meta.to'],
  ['calEvents', 'clientId'], ['recentTasks', 'clientId'], ['messages', 'from._id'], ['messages', 'to._id'],
  ['VoiceNotes', 'meta.from'], ['VoiceNotes', 'meta.to'], ['Images', 'meta.clientId'],
] as const
const mostAtOnce = 500

interface Part {
  clientId: string
  pile: typeof ownedDocuments[number]
}

const removeNext = outboxWork('belongings of clients', async (context, part: Part) => {
  const { clientId, pile: [collection, owner] } = part
  const pile: Pick<ServerStored<Document>, 'some' | 'removeAll'> = context.db[collection]
  const his: object = { [owner]: clientId }
  const ids = (await pile.some(his, mostAtOnce, [])).map(({ _id }) => _id)
  if (collection === 'Images' || collection === 'VoiceNotes') await removeFiles(context, collection, ids)
  // An unfinished upload has no record of its file yet.
  else if (collection === 'uploads') await removeFiles(context, 'Images', ids)
  else await pile.removeAll({ _id: oneOf(ids) })
  return ids.length < mostAtOnce || again
})

async function removeBelongings(context: MemberContext, client: Client): Promise<void> {
  const clientId = client._id
  const sessions = await context.db.liveSessions.find(sessionsOf(client), [])
  await settlePlaces(context, client, sessions.map(({ _id }) => _id))
  await endConversationsOf(context, clientId)
  await removeNext(context, ownedDocuments.map((pile) => ({ clientId, pile })))
}

/** Deletes invitations and requests for a place. They contain name and address, and no screen can delete them later. */
async function removeFirstContacts(context: MemberContext, client: Client): Promise<void> {
  const { db } = context
  const { personalData: { email }, subscriptionData: { professionalId } } = client
  const invitations = await invitationsTo(context, email, professionalId, { type: 'client' })
  await db.guests.removeAll({ _id: oneOf(invitations.map(({ _id }) => _id)) })
  await db.leads.removeAll({ _id: oneOf(await requestsFrom(context, email, professionalId)) })
}
