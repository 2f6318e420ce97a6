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

/** The people of the test of rights. Whatever is theirs has their tag in it, and so is known wherever it turns up. */

export type Part = 'visitor' | 'owner' | 'collaborator' | 'client'

export interface Person {
  /** Of the record. */
  id: string
  accountId: string
  email: string
}

/** Those for whom a sample is made: a client, the collaborator who looks after him, and the owner of their team. */
export interface Own extends Pick<Services, 'db'> {
  owner: Person
  collaborator: Person
  client: Person
  /** The trainer who calls; the collaborator where no trainer does. */
  trainer: Person
  /** Whoever calls; the owner where a visitor does. */
  me: Person
  subdomain: string
  /** The same people, for what their whole team shares; the owner is its trainer. */
  team: Own
  tag: string
  /** For the texts of fixtures that no stranger may ever read. */
  secret: string
  /** The fields of a library item that the trainer has written. */
  authored: Omit<LibraryItem, '_id'>
  /** An id for something inside a document. */
  newId(): string
  /** What `insert` has stored so far. The same samples store the same for everybody. */
  stored: [collection: ServerCollection, id: string][]
  /** Stores a document that has only the fields that matter, and gives its id. */
  insert<K extends ServerCollection>(collection: K, document: Partial<ServerDocuments[K]>): Promise<string>
  services: Services
}

/** The login of the caller's people. Strangers have another, as they have another password. */
export const ownToken = 'testigo'
const hashes = { own: await hashPassword(memberPassword), other: await hashPassword('otra contraseña') }

const secretOf = (tag: string) => `secreto${tag}`

let count = 0
const idWith = (tag: string, kind: string) => `${tag}-${kind}${count++}`
const compliance = { day: 100, week: 100, month: 100 }

/** The caller's people, and the strangers to them: another team, and in his own those who are not his business. */
export async function everybody(services: Services, part: Part): Promise<{ own: Own; strangers: Own[] }> {
  const tag = (name: string) => `${name}${count++}x`
  const ownTeam = await newTeam(services, part, tag('team'), true)
  const own = await ownTeam.add(tag('own'), true)
  // Lists are read in the order of ids: this stranger comes after the own people, and the neighbour before them.
  const foreignTag = tag('unknown')
  const foreign = await (await newTeam(services, part, foreignTag, false)).add(foreignTag, false)
  // An owner reaches his whole team, and to a visitor all are alike.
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

  /** A trainer's name and id are known to his whole team. */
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
      // Any collection, and half a document: the types say nothing here.
      await db[collection].insert(stored as never)
      all.push([collection, stored._id])
      return stored._id
    },
  })

  const owner = await addTrainer(teamTag, isOwnTeam)
  let team: Own | undefined
  return {
    /** One more collaborator, with a client of his own. */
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
