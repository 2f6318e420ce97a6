import { z } from 'zod'
import { clientChat, conversationId, expectText, markChat, newMessage, summaryOf, timeAfter } from '@/both/chat/records'
import { hasUnread } from '@/both/chat/sides'
import { Refusal, type Trainer } from '@/both/platform/caller'
import { containing, missing, oneOf, type Selector } from '@/both/platform/selector'
import type { Message } from '@/collections/chat'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import { type Instant, now } from '@/collections/types'
import { id } from '@/server/platform/arguments'
import { newId } from '@/server/platform/database/store'
import { method } from '@/server/platform/declare'
import { expectQuota, fullTeam } from '@/server/platform/limits/usage'
import { messagesToMany, outboxWork } from '@/server/platform/outbox'
import type { TransactionContext } from '@/server/platform/transaction'
import { typed } from './messages'

/** Clients per transaction, so that others get their turn in between. */
const atOnce = 40

export const massMethods = {
  /** Sends one text to many clients, each in their own conversation, without push notifications. */
  addMessageToMultipleClients: method(
    'trainer',
    [typed, z.literal('clients'), z.array(z.object({ _id: id })).max(20_000)],
    async (context, text, _target, named) => {
      const { db, caller } = context
      expectText(text)
      const ids = [...new Set(named.map(({ _id }) => _id))]
      if (!ids.length) throw new Refusal('No hay ningún cliente al que enviar el mensaje.')

      const trainer = await db.professionals.get(caller.trainerId)
      if (!trainer || (await db.clients.count({ ...audienceOf(caller, trainer), _id: oneOf(ids) })) < ids.length) {
        throw new Refusal('No puedes escribir a alguno de estos clientes. No se ha enviado ningún mensaje.')
      }

      expectQuota(context.limits, fullTeam(caller.teamId))
      const groups = await db.clients.inGroups(ids, atOnce)
      await deliver(context, groups.map((clientIds) => ({ trainerId: trainer._id, text, clientIds })))
    },
    { long: true },
  ),
}

function audienceOf({ role, teamId, trainerId }: Trainer, { preferences }: Professional): Selector<Client> {
  const active = { 'subscriptionData.professionalId': teamId, 'subscriptionData.archived': missing }
  const reachesAll = role === 'professional' && preferences?.chat?.withAll !== 'no'
  return reachesAll ? active : { ...active, 'subscriptionData.collaboratorId': containing(trainerId) }
}

interface Delivery {
  trainerId: string
  clientIds: string[]
  text: string
}

const deliver = outboxWork(messagesToMany, async (context, { trainerId, text, clientIds }: Delivery) => {
  const trainer = await context.db.professionals.get(trainerId)
  if (trainer) await write(context, text, trainer, clientIds)
})

async function write({ db }: TransactionContext, text: string, trainer: Professional, ids: string[]): Promise<void> {
  const clients = await db.clients.updateEach(ids, markChat)
  const chats = new Map(clients.map((client) => [client._id, clientChat(client, trainer, trainer)]))
  const messageAt = (clientId: string, at: Instant) => newMessage(text, trainer._id, clientId, at)

  // Looks for all conversations at once. Most exist, and `insertMissing` would check each of them, which is slow.
  const theirs = { clientId: oneOf([...chats.keys()]), professionalId: trainer._id }
  const begun = await db.conversations.find(theirs, ['clientId'])
  const isBegun = (clientId: string) => begun.some((each) => 'clientId' in each && each.clientId === clientId)
  await db.conversations.insertMissing([...chats].filter(([clientId]) => !isBegun(clientId)).map(
    ([clientId, { pair, partners }]) =>
      ({ _id: conversationId(pair), ...partners, ...summaryOf(messageAt(clientId, now())) }),
  ))
  const messages = new Map<string, Message>()
  await db.conversations.updateAll(theirs, (stored) => {
    if (!('clientId' in stored)) return
    // The conversation is locked here, so that the message gets a later time than the last one in it.
    const message = messageAt(stored.clientId, timeAfter(stored.lastMessageDate, now()))
    messages.set(stored.clientId, { ...message, _id: newId() })
    // A message to everybody is not an answer, so what the trainer has not read stays unread.
    const professionalRead = !hasUnread(stored, trainer._id)
    Object.assign(stored, chats.get(stored.clientId)?.partners, summaryOf(message), { professionalRead })
  })
  await db.messages.insertMissing([...messages.values()])
}
