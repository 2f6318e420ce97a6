import { Refusal, type Trainee, type Trainer } from '@/both/platform/caller'
import { missing, not, oneOf, type Selector } from '@/both/platform/selector'
import type { FileForClients } from '@/collections/files'
import { changeClient } from '@/server/clients/shared/change'
import { id, optional } from '@/server/platform/arguments'
import { method, publication, type PublicationContext } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

/** Access to documents, which a team shares with all its clients or with some of them. */

const entryFields = [
  'name',
  'description',
  'visibleAllClients',
  'docId',
  'owner',
  'ownerName',
  'public',
  'createdAt',
] as const
const fileFields = ['name', 'size', 'type', 'meta.createdAt'] as const

export const documentMethods = {
  newAccessToDocument: method('trainer', [id, id], async (context, entryId, clientId) => {
    const entry = await context.db.filesForClients.get(entryId)
    if (entry?.team !== context.caller.teamId || entry.removed) throw new Refusal('Este documento ya no existe.')
    await changeClient(context, clientId, (client) => {
      client.documents = [...new Set([...(client.documents ?? []), entryId])]
    })
  }),

  removeAccessToDocument: method('trainer', [id, id], async (context, entryId, clientId) => {
    await changeClient(context, clientId, (client) => {
      client.documents = client.documents?.filter((each) => each !== entryId)
    })
  }),
}

const ofTeam = (team: string): Selector<FileForClients> => ({ team, removed: not(true) })

/** Selects the documents that the client may read. An archived client may read none. */
async function readable({ caller, follow }: PublicationContext<'client'>): Promise<Selector<FileForClients>> {
  const active = { '_id': caller.clientId, 'subscriptionData.archived': missing }
  const [own] = await follow(query('clients', active, ['documents']))
  const given = own ? [{ visibleAllClients: true }, { _id: oneOf(own.documents ?? []) }] : []
  return { ...ofTeam(caller.teamId), anyOf: given }
}

/** Queries the files of these documents. */
async function filesOf(
  { caller, follow }: Pick<PublicationContext, 'follow'> & { caller: Trainer | Trainee },
  entries: Selector<FileForClients>,
) {
  const named = await follow(query('filesForClients', entries, ['docId']))
  return [query('Documents', { '_id': oneOf(named.map(({ docId }) => docId)), 'meta.team': caller.teamId }, fileFields)]
}

export const documentPublications = {
  allFilesForTrainer: publication('trainer', [], ({ caller }) => [
    query('filesForClients', ofTeam(caller.teamId), entryFields),
  ]),
  docsForTrainer: publication('trainer', [], (context) => filesOf(context, ofTeam(context.caller.teamId))),

  allFilesForClient: publication('client', [optional(id)], async (context) => [
    query('filesForClients', await readable(context), entryFields),
  ]),
  docsForClient: publication('client', [optional(id)], async (context) => filesOf(context, await readable(context))),
}
