import { afterAll, beforeAll, expect, it } from 'vitest'
import { z } from 'zod'
import type { CollectionName } from '@/collections/documents'
import { hashPassword } from '@/server/account/passwords'
import { indexes, methods, publications } from '@/server/declarations'
import type { ServerCollection } from '@/server/platform/database/schema'
import type { Server } from '@/server/server'
import { type TestPage, testPage, testServer, unique } from '../support'

const collectionNames = Object.keys(indexes) as ServerCollection[]

/**
 * Whoever does not belong to a team learns nothing of it and changes nothing in it, whatever he calls. Every method and
 * publication is tried, so that a new one cannot be forgotten.
 */

const secret = 'SECRETO'
const password = 'contraseña'

/**
 * Anybody may ask for a mail to reset a password; that leaves its mark on the account. A product is shown to whoever
 * has its link.
 */
const open: string[] = ['sendResetPwdEmail', 'addonById']

let server: Server
let ids: string[]
let strangers: Record<string, TestPage>

interface Team {
  trainer: string
  client: string
  ids: string[]
}

/** A trainer with a client, and one document of every kind that belongs to both; every text of theirs is `mark`. */
async function team(mark: string): Promise<Team> {
  const { db } = server.services
  const account = async (role: 'professional' | 'client') => {
    const email = `${unique(role)}${mark}@example.com`
    const hash = await hashPassword(password)
    const stored = { email, emailKey: email.toLowerCase(), password: hash, roles: [role], logins: [] }
    return db.accounts.insert({ ...stored, createdAt: '2026-01-01T00:00:00.000Z' })
  }
  const [trainerAccount, clientAccount] = await Promise.all([account('professional'), account('client')])
  const trainerId = unique('trainer')
  const clientId = unique('client')
  const person = { name: mark, surname: mark, email: mark, phone: mark }
  const shared = {
    name: mark, title: mark, content: mark, text: mark, description: mark, lastMessageText: mark, email: mark,
    owner: trainerId, ownerName: mark, team: trainerId, professionalId: trainerId, clientId, public: false,
    removed: false,
    from: { _id: clientId }, to: { _id: trainerId }, visibleAllClients: true, type: 'workout', participants: [clientId],
    createdAt: '2026-01-01T00:00:00.000Z', date: '2026-01-01T00:00:00.000Z',
  }
  const records: Partial<Record<CollectionName, object>> = {
    professionals: {
      _id: trainerId, userId: trainerAccount._id, personalData: { ...person, subdomain: unique('marca') },
      subscriptionData: { compliance: { day: 1, week: 1, month: 1 } }, preferences: { chat: { welcomeMsg: mark } },
      clientTags: [mark], forms: [{ name: mark, questions: [] }], customMetrics: [{ id: mark, name: mark, unit: 'kg' }],
    },
    clients: {
      _id: clientId, userId: clientAccount._id, personalData: person, tags: [mark],
      subscriptionData: {
        professionalId: trainerId,
        collaboratorId: [trainerId],
        compliance: {},
        sessionVouchers: [{ id: mark }],
      },
      evolution: { metrics: [{ id: mark }], checks: [], photos: [] },
    },
  }
  const made: string[] = [trainerId, clientId]
  for (const name of collectionNames) {
    if (name === 'accounts' || name === 'secrets' || name === 'uploads') continue
    if (['Images', 'Documents', 'VoiceNotes'].includes(name)) continue
    const document = records[name] ?? { _id: unique(name), ...shared }
    // Every collection at once: their types say nothing here.
    made.push(((await db[name].insert(document as never)) as { _id: string })._id)
  }
  return { trainer: trainerAccount.email, client: clientAccount.email, ids: made }
}

beforeAll(async () => {
  server = await testServer()
  const [own, other] = [await team(secret), await team('ajeno')]
  ids = own.ids
  strangers = { visitor: testPage(server), trainer: testPage(server), client: testPage(server) }
  await strangers.trainer!.signIn(other.trainer, password)
  await strangers.client!.signIn(other.client, password)
})
afterAll(async () => {
  for (const page of Object.values(strangers)) page.close()
  await server.close()
})

interface Schema {
  type?: string
  const?: unknown
  enum?: unknown[]
  anyOf?: Schema[]
  oneOf?: Schema[]
  properties?: Record<string, Schema>
  items?: Schema
  prefixItems?: Schema[]
  format?: string
  pattern?: string
  minimum?: number
}

/** A value that the schema takes, with the given id wherever it takes a text of a certain form. */
function sample(schema: Schema, id: string): unknown {
  const choice = schema.anyOf ?? schema.oneOf
  if (choice) return sample(choice.find(({ type }) => type !== 'null') ?? {}, id)
  if (schema.const !== undefined) return schema.const
  if (schema.enum) return schema.enum[0]
  switch (schema.type) {
    case 'object':
      return Object.fromEntries(Object.entries(schema.properties ?? {}).map(([key, value]) => [key, sample(value, id)]))
    case 'array':
      return schema.prefixItems?.map((item) => sample(item, id)) ?? [sample(schema.items ?? {}, id)]
    case 'boolean':
      return false
    case 'number':
    case 'integer':
      return schema.minimum ?? 1
    default:
      if (schema.format === 'date-time') return '2026-01-01T00:00:00.000Z'
      return schema.pattern ? id : 'texto'
  }
}

/** The arguments that a stranger may try: each of the team's ids, wherever one is taken. */
function tries(args: z.ZodType[]): unknown[][] {
  const schemas = args.map((schema) => z.toJSONSchema(schema, { io: 'input', unrepresentable: 'any' }) as Schema)
  const texts = new Set(ids.map((id) => JSON.stringify(schemas.map((schema) => sample(schema, id)))))
  return [...texts].map((text) => JSON.parse(text) as unknown[])
}

it('refuses strangers every method', async () => {
  // Every change goes through here, so that the method which made it is known.
  const { changes } = server.services
  const publish = changes.publish.bind(changes)
  let changed: string[] = []
  changes.publish = (change) => {
    if (change.previous?.text()?.includes(secret) || ids.includes(change.id)) changed.push(change.collection)
    publish(change)
  }
  for (const [who, page] of Object.entries(strangers)) {
    for (const [name, { args }] of Object.entries(methods)) {
      if (open.includes(name) || name === 'logout') continue
      changed = []
      const answers = await Promise.allSettled(tries(args).map((sent) => page.connection.call(name, sent)))
      const told = answers.map((answer) => (answer.status === 'fulfilled' ? JSON.stringify(answer.value ?? null) : ''))
      expect(told.filter((answer) => answer.includes(secret)), `${who} calls ${name}`).toEqual([])
      expect(changed, `${who} calls ${name}`).toEqual([])
    }
  }
  changes.publish = publish
}, 120_000)

it('gives strangers nothing by any publication', async () => {
  for (const [who, page] of Object.entries(strangers)) {
    for (const [name, { args }] of Object.entries(publications)) {
      if (open.includes(name)) continue
      const close = await Promise.all(tries(args).map((sent) => page.subscribe(name as never, ...(sent as never[]))))
      const received = collectionNames
        .filter((collection) => collection !== 'secrets')
        .flatMap((collection) => page.cache.collection(collection as CollectionName).find())
      const leaked = received.filter((document) => JSON.stringify(document).includes(secret))
      expect(leaked, `${who} opens ${name}`).toEqual([])
      for (const end of close) end()
    }
  }
}, 120_000)
