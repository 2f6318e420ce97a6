import { z } from 'zod'
import { type Content, library } from '@/both/library'
import { Refusal } from '@/both/platform/caller'
import { containing, missing } from '@/both/platform/selector'
import type { FileForClients } from '@/collections/files'
import { changeOfMany } from '@/server/clients/shared/changeMany'
import { flag, id, itemName, lastSeen, optional, shapeOf, text } from '@/server/platform/arguments'
import { type Context, method } from '@/server/platform/declare'
import { removeFile } from '@/server/platform/files/folder'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { runMutation } from '@/server/platform/mutations'
import { NtfGeneric } from '@/server/platform/notices'

/** The library of documents. Each entry has its own file, which is uploaded before it and deleted with it. */

const entries = library<FileForClients>((db) => db.filesForClients)

const described = shapeOf<Omit<Content<FileForClients>, 'docId'>>()({
  name: itemName, description: text(), visibleAllClients: flag,
})

/** True if the clients are to be notified. The page sends a text for that, but the server chooses the words. */
const wantsNotice = optional(z.union([z.literal(false), text(1000)])).transform(Boolean)

const withdraw = changeOfMany('withdrawn documents', (client, { entryId }: { entryId: string }) => {
  client.documents = client.documents?.filter((each) => each !== entryId)
})

export const libraryMethods = {
  addDocument: method('trainer', [described.extend({ docId: id }), wantsNotice], async (context, entry, notifies) => {
    await expectFreshUpload(context, entry.docId)
    const entryId = await runMutation(context, entries.add, entry)
    if (notifies && entry.visibleAllClients && context.caller.role === 'professional') {
      context.afterAnswer(() => tellClients(context, entry.name))
    }
    return entryId
  }),

  updateDoc: method('trainer', [described, id, lastSeen(described.partial())], (context, entry, entryId, known) =>
    runMutation(context, entries.update, entry, entryId, known)),

  removeDoc: method('trainer', [id], async (context, entryId) => {
    const { db, caller } = context
    const readers = { 'subscriptionData.professionalId': caller.teamId, 'documents': containing(entryId) }
    const ids = (await db.clients.find(readers, [])).map(({ _id }) => _id)
    await withdraw(context, ids, { entryId })
    await runMutation(context, entries.remove, entryId)
    const entry = await db.filesForClients.get(entryId)
    if (entry) await removeFile(context, 'Documents', entry.docId)
  }),
}

async function expectFreshUpload({ db, caller, lock }: Context<'trainer'>, docId: string): Promise<void> {
  await lock(`document ${docId}`)
  const { meta } = (await db.Documents.get(docId)) ?? {}
  if (meta?.professionalId !== caller.trainerId || meta.team !== caller.teamId) {
    throw new Refusal('No encontramos el archivo. Vuelve a subirlo.')
  }
  if (await db.filesForClients.count({ team: caller.teamId, docId })) {
    throw new Refusal('Este archivo ya está en tu librería.')
  }
}

async function tellClients(context: Context<'trainer'>, document: string): Promise<void> {
  const { teamId } = context.caller
  const { name } = await brandOfTeam(context, teamId)
  const heading = `🗂${name} te ha compartido un nuevo documento`
  const clients = { 'subscriptionData.professionalId': teamId, 'subscriptionData.archived': missing }
  for (const { userId } of await context.db.clients.find(clients, ['userId'])) {
    await NtfGeneric(context, userId, teamId, heading, document, 'viewDocuments', undefined, true)
  }
}
