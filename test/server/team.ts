import { afterAll, expect } from 'vitest'
import type { Role } from '@/collections/people'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import type { PushNotice } from '@/server/platform/push'
import { testMember, testPage, testServer, unique } from './support'

export type Member = Awaited<ReturnType<typeof testMember>>

export const longAgo = '2026-01-01T00:00:00.000Z'

/** Matches a refusal whose reason contains these words, in `rejects.toMatchObject`. */
export const refused = (words: string) => ({ reason: expect.stringContaining(words) as string })

/** Fields that replace the usual ones of a record. `subscriptionData` is completed instead. */
export interface Fields {
  [field: string]: unknown
  subscriptionData?: object
}

export type TeamFields = Partial<Record<'owner' | 'collaborator' | 'client', Fields>>

/**
 * Starts a server with a team, and signs everybody in on a page of his own. Await it at the top of a test file, with
 * the fields that matter there. The server and all pages are closed after the last test of the file.
 */
export async function testTeam(given: TeamFields = {}, start = testServer) {
  const server = await start()
  const { db, push } = server.services
  const pages: { close(): void }[] = []
  afterAll(async () => {
    for (const page of pages) page.close()
    await server.close()
  })

  const pushed: [phones: string[], notice: PushNotice][] = []
  push.send = (...sent) => void pushed.push(sent)

  function closedLater<Page extends { close(): void }>(page: Page): Page {
    pages.push(page)
    return page
  }

  const member = async (role: Role, name: string, fields?: Fields) =>
    closedLater(await testMember(server, role, name, fields))
  const newOwner = (name: string, fields?: Fields) => member('professional', name, fields)
  const newCollaborator = (name: string, fields: Fields = {}, { id } = owner) =>
    member('collaborator', name, { ...fields, subscriptionData: { teamProfessional: id, ...fields.subscriptionData } })

  function clientRecord(trainers: Member[], fields: Fields, team: Member): Fields {
    const subscriptionData = {
      professionalId: team.id,
      collaboratorId: trainers.map(({ id }) => id),
      compliance: { day: 100, week: 100, month: 100 },
      status: 'activeGuest',
      plan_name: 'Invitado',
      ...fields.subscriptionData,
    }
    return { evolution: { height: '170', metrics: [] }, ...fields, subscriptionData }
  }

  const newClient = (name: string, trainers: Member[] = [], fields: Fields = {}, team = owner) =>
    member('client', name, clientRecord(trainers, fields, team))

  function absentClient(name: string, trainers: Member[] = [], fields: Fields = {}, team = owner): Promise<string> {
    const personalData = { name, surname: 'Gil', email: `${unique('ausente')}@example.com` }
    const person = { userId: unique('user'), personalData, createdAt: longAgo }
    return insert('clients', { ...person, ...clientRecord(trainers, fields, team) })
  }

  async function insert(collection: ServerCollection, document: object): Promise<string> {
    return ((await db[collection].insert(document as never)) as { _id: string })._id
  }

  const owner: Member = await newOwner('Laura', given.owner)
  const collaborator = await newCollaborator('Diego', given.collaborator)

  return {
    server,
    db,
    /** Laura Gil, the owner of the team. */
    owner,
    /** Diego Gil, her collaborator. */
    collaborator,
    /** Ajena Gil, the owner of another team. */
    stranger: await newOwner('Ajena'),
    /** Marta Gil, a guest of the team who is assigned to the collaborator. */
    client: await newClient('Marta', [collaborator], given.client),
    /** Creates the owner of another team. */
    newOwner,
    /** Creates another collaborator, in Laura's team unless another owner is given. */
    newCollaborator,
    /** Creates another client, who is assigned to these trainers, in Laura's team unless another owner is given. */
    newClient,
    /** Like `newClient`, but without an account and a page. Returns the id. */
    absentClient,
    /** Opens a page on which nobody is signed in. */
    visitor: () => closedLater(testPage(server)),
    /** Stores a document that has only the fields that matter to the test, and returns its id. */
    insert,
    /** Reads a document from a collection that a table of cases names. */
    read: (collection: ServerCollection, id: string) => db[collection].get(id) as Promise<object | undefined>,
    /** Makes the member's push notifications go to a phone with this name from now on. */
    givePhone: ({ accountId }: Member, phone: string) =>
      db.accounts.update(accountId, ({ logins }) => void (logins[0]!.player = phone)),
    /** The push notifications that the server has sent, the oldest first. */
    pushed,
    /** Resolves when all background work is done, such as push notifications. */
    settled: () => server.services.background.finish(),
  }
}
