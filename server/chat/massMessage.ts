import { z } from 'zod'
import { clientChat, conversationId, expectText, markChat, newMessage, summaryOf, timeAfter } from '@/both/chat/records'
import { hasUnread } from '@/both/chat/sides'
import { Refusal, type Trainer } from '@/both/platform/caller'
import { containing, missing, oneOf, type Selector } from '@/both/platform/selector'
import type { Conversation } from '@/collections/chat'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import { id } from '@/server/platform/arguments'
import { newId } from '@/server/platform/database/store'
import { method } from '@/server/platform/declare'
import { expectQuota, fullTeam } from '@/server/platform/limits/usage'
import { messagesToMany, owed } from '@/server/platform/owed'
import type { TransactionContext } from '@/server/platform/transaction'
import { typed } from './messages'

/** So many clients at most are written to in one transaction; between two, everybody else has his turn. */
const atOnce = 40

export const massMethods = {
  /** One text for many clients, each in his own conversation. It rings no phones. */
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

const deliver = owed(messagesToMany, async (context, { trainerId, text, clientIds }: Delivery) => {
  const trainer = await context.db.professionals.get(trainerId)
  if (trainer) await write(context, text, trainer, clientIds)
})

async function write({ db }: TransactionContext, text: string, trainer: Professional, ids: string[]): Promise<void> {
  const clients = await db.clients.updateEach(ids, markChat)
  const begun = await db.conversations.find({ clientId: oneOf(ids), professionalId: trainer._id })

  const summaries = new Map<string, Conversation>()
  const messages = clients.map((client) => {
    const { pair, partners } = clientChat(client, trainer, trainer)
    const before = begun.find((each) => 'clientId' in each && each.clientId === client._id)
    const message = newMessage(text, trainer._id, client._id, timeAfter(before?.lastMessageDate, now()))
    const _id = before?._id ?? conversationId(pair)
    summaries.set(_id, { _id, ...partners, ...summaryOf(message) })
    return { ...message, _id: newId() }
  })

  // Most have written to each other before, and to look for each conversation again takes its time.
  const isBegun = (_id: string) => begun.some((each) => each._id === _id)
  await db.conversations.insertMissing([...summaries.values()].filter(({ _id }) => !isBegun(_id)))
  await db.conversations.updateAll({ _id: oneOf([...summaries.keys()]) }, (stored) => {
    // Writing to everybody is no answer: a question that the trainer has not read stays unread.
    Object.assign(stored, summaries.get(stored._id), { professionalRead: !hasUnread(stored, trainer._id) })
  })
  await db.messages.insertMissing(messages)
}
