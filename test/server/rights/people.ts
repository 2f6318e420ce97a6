import { bodyWeightId } from '@/both/evolution/metrics'
import type { LibraryItem } from '@/collections/library'
import type { Role } from '@/collections/people'
import { now } from '@/collections/types'
import { hashPassword } from '@/server/account/passwords'
import type { ServerCollection, ServerDocuments } from '@/server/platform/database/documents/types'
import type { Services } from '@/server/platform/services'
import { hashToken } from '@/server/platform/tokens'
import { memberPassword } from '../support'
import { longAgo } from '../team'

/** The people of the access tests. All their data contains their tag, and is so recognised wherever it appears. */

export type Part = 'visitor' | 'owner' | 'collaborator' | 'client'

export interface Person {
  /** The id of the person's record. */
  id: string
  accountId: string
  email: string
}

/** The people of a sample: a client, the collaborator who looks after him, and the owner of their team. */
export interface Own extends Pick<Services, 'db'> {
  owner: Person
  collaborator: Person
  client: Person
  /** The trainer who makes the call, or the collaborator if no trainer does. */
  trainer: Person
  /** The person who makes the call, or the owner if a visitor does. */
  me: Person
  subdomain: string
  /** The same people for what their whole team shares. Its `trainer` is the owner. */
  team: Own
  tag: string
  /** A text for fixtures that no stranger may ever read. */
  secret: string
  /** The fields of a library item that the trainer has written. */
  authored: Omit<LibraryItem, '_id'>
  /** Returns an id for something inside a document. */
  newId(): string
  /** The documents that `insert` has stored so far. The same samples store the same ones for everybody. */
  stored: [collection: ServerCollection, id: string][]
  /** Stores a document that has only the fields that matter, and returns its id. */
  insert<K extends ServerCollection>(collection: K, document: Partial<ServerDocuments[K]>): Promise<string>
  services: Services
}

/** The login token of the caller's people. Strangers have another one, and another password. */
export const ownToken = 'testigo'
const hashes = { own: await hashPassword(memberPassword), other: await hashPassword('otra contraseña') }

const secretOf = (tag: string) => `secreto${tag}`

let count = 0
const idWith = (tag: string, kind: string) => `${tag}-${kind}${count++}`
const compliance = { day: 100, week: 100, month: 100 }

/** Creates the caller's people, and strangers: another team, and people of his own team to whom he has no access. */
export async function createPeople(services: Services, part: Part): Promise<{ own: Own; strangers: Own[] }> {
  const tag = (name: string) => `${name}${count++}x`
  const ownTeam = await newTeam(services, part, tag('team'), true)
  const own = await ownTeam.add(tag('own'), true)
  // Lists are sorted by id: this stranger comes after the caller's people, and the neighbour before them.
  const foreignTag = tag('unknown')
  const foreign = await (await newTeam(services, part, foreignTag, false)).add(foreignTag, false)
  // An owner has access to his whole team, and for a visitor all people are strangers alike.
  if (part === 'owner' || part === 'visitor') return { own, strangers: [foreign] }
  return { own, strangers: [foreign, await ownTeam.add(tag('neighbour'), false)] }
}

async function newTeam(services: Services, part: Part, teamTag: string, isOwnTeam: boolean) {
  const { db } = services
  const subdomain = teamTag

  async function account(role: Role, tag: string, isOwn: boolean, id: string) {
    const email = `${role}.${secretOf(tag)}@example.com`
    const logins = [{ hash: hashToken(isOwn ? ownToken : tag), createdAt: now(), player: `${tag}-phone` }]
    const password = isOwn ? hashes.own : hashes.other
    const stored = { email, emailKey: email, password, roles: [role], logins, createdAt: longAgo }
    const { _id: accountId } = await db.accounts.insert({ _id: idWith(tag, 'account'), ...stored })
    return { id, accountId, email }
  }

  /** Adds a trainer. His name and his id contain the tag of the team, since the whole team may know them. */
  async function addTrainer(tag: string, isOwn: boolean, manager?: Person): Promise<Person> {
    const role = manager ? 'collaborator' : 'professional'
    const trainer = await account(role, tag, isOwn, idWith(teamTag, role))
    const brand = manager ? {} : { subdomain, business: teamTag }
    await db.professionals.insert({
      _id: trainer.id,
      userId: trainer.accountId,
      personalData: { name: teamTag, surname: 'Gil', email: trainer.email, phone: secretOf(tag), ...brand },
      subscriptionData: { compliance, teamProfessional: manager?.id },
      clientTags: [secretOf(tag)],
      createdAt: longAgo,
    })
    return trainer
  }

  async function addClient(tag: string, isOwn: boolean, trainer: Person): Promise<Person> {
    const client = await account('client', tag, isOwn, idWith(tag, 'client'))
    const secret = secretOf(tag)
    await db.clients.insert({
      _id: client.id,
      userId: client.accountId,
      personalData: { name: secret, surname: 'Gil', email: client.email, birthdate: longAgo, notes: secret, parQ: [] },
      subscriptionData: {
        professionalId: owner.id, collaboratorId: [trainer.id], compliance,
        status: 'activeGuest', plan_name: 'Invitado',
      },
      evolution: { height: '170', goalText: secret, metrics: [{ id: bodyWeightId, name: 'Peso', unit: 'kg' }] },
      createdAt: longAgo,
    })
    return client
  }

  const belongings = (tag: string, trainer: Person, all: Own['stored'] = []) => ({
    trainer,
    stored: all,
    tag,
    secret: secretOf(tag),
    authored: {
      name: secretOf(tag), owner: trainer.id, ownerName: teamTag, team: owner.id,
      public: false, removed: false, createdAt: longAgo, updatedAt: longAgo,
    },
    newId: () => idWith(tag, 'part'),
    async insert(collection: ServerCollection, document: object): Promise<string> {
      const stored = { _id: idWith(tag, collection), ...document }
      // Not typed, since this can be any collection, and only a part of a document.
      await db[collection].insert(stored as never)
      all.push([collection, stored._id])
      return stored._id
    },
  })

  const owner = await addTrainer(teamTag, isOwnTeam)
  let team: Own | undefined
  return {
    /** Adds a collaborator with a client of his own. */
    async add(tag: string, isOwn: boolean): Promise<Own> {
      const collaborator = await addTrainer(tag, isOwn, owner)
      const client = await addClient(tag, isOwn, collaborator)
      const me = { visitor: owner, owner, collaborator, client }[part]
      const people = { db, services, subdomain, owner, collaborator, client, me }
      const shared: Own = (team ??= { ...people, ...belongings(teamTag, owner), get team() { return shared } })
      return { ...people, ...belongings(tag, part === 'owner' ? owner : collaborator), team: shared }
    },
  }
}
