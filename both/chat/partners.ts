import { Refusal, type Trainee, type Trainer } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import type { Store } from '../platform/store'
import { reaches } from '../rights'
import { clientChat, conversationId, teamChat } from './records'

/** The rules for who may send messages to whom. */

/** The tab of the trainers' chat that lists the partner. */
export type ChatTab = 'clients' | 'team'

/** Returns the stored conversation of a pair. Older ones have other ids, and are found by their fields. */
export const knownConversation = async (db: Store, pair: Record<string, string>) =>
  (await db.conversations.get(conversationId(pair))) ?? db.conversations.findOne(pair)

const notPartner = () => new Refusal('No puedes escribir a esta persona.')

/** Returns who sends, who receives, and how their conversation describes them. Refuses people who may not write. */
export async function chatWith(
  { db, caller }: Pick<MutationContext<Trainer | Trainee>, 'db' | 'caller'>, partnerId: string, tab?: ChatTab,
) {
  if (caller.kind === 'client') return chatWithTrainer(db, caller, partnerId)
  if (!tab) throw notPartner()
  return tab === 'clients' ? chatWithClient(db, caller, partnerId) : chatWithColleague(db, caller, partnerId)
}

async function chatWithTrainer(db: Store, caller: Trainee, trainerId: string) {
  const [client, trainer] = await Promise.all([db.clients.get(caller.clientId), db.professionals.get(trainerId)])
  if (!client || !trainer) throw notPartner()
  const chat = clientChat(client, trainer, client)
  // Clients may go on answering a trainer who is no longer assigned to them.
  const isOwn = [caller.teamId, ...caller.trainerIds].includes(trainerId)
  const isOfTeam = trainer.subscriptionData?.teamProfessional === caller.teamId
  if (!isOwn && !(isOfTeam && (await knownConversation(db, chat.pair)))) throw notPartner()
  return { sender: client, receiver: trainer, receivers: 'professionals' as const, ...chat }
}

async function chatWithClient(db: Store, caller: Trainer, clientId: string) {
  const [own, client] = await Promise.all([db.professionals.get(caller.trainerId), db.clients.get(clientId)])
  if (!own || !client) throw notPartner()
  const chat = clientChat(client, own, own)
  // Trainers may go on answering a client who is no longer assigned to them.
  const isOfTeam = client.subscriptionData.professionalId === caller.teamId
  if (!reaches(caller, client) && !(isOfTeam && (await knownConversation(db, chat.pair)))) throw notPartner()
  return { sender: own, receiver: client, receivers: 'clients' as const, ...chat }
}

async function chatWithColleague(db: Store, caller: Trainer, colleagueId: string) {
  const [own, colleague] = await Promise.all([caller.trainerId, colleagueId].map((id) => db.professionals.get(id)))
  if (!own || !colleague) throw notPartner()
  const [collaborator, manager] = caller.role === 'professional' ? [colleague, own] : [own, colleague]
  if (collaborator.subscriptionData.teamProfessional !== manager._id) throw notPartner()
  const chat = teamChat(collaborator, manager, own)
  return { sender: own, receiver: colleague, receivers: 'professionals' as const, ...chat }
}
