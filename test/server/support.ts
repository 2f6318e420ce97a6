import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import WebSocket from 'ws'
import { before, isRecord } from '@/both/platform/selector'
import { Cache } from '@/client/platform/connection/cache'
import { mutations } from '@/client/platform/connection/mutations'
import { callAtOnce, setMutations } from '@/client/platform/connection/optimistic'
import { type Login, ServerConnection } from '@/client/platform/connection/serverConnection'
import type { Role } from '@/collections/people'
import { hashPassword } from '@/server/account/passwords'
import { jobs, type Methods, type Publications } from '@/server/declarations'
import { forbidWaitingInside } from '@/server/platform/database/openTransaction'
import type { Method, Publication } from '@/server/platform/declare'
import { readSettings } from '@/server/platform/settings'
import { type Options, type Server, startServer } from '@/server/server'
import { provided } from '../later'
import { asInTheWorld, startMailServer } from '../mailServer'

setMutations(mutations)

type Args<N extends keyof Methods> = Methods[N] extends Method<infer I, unknown> ? Unseen<I> : never
/**
 * Arguments of which the last may be missing: what the page has last seen of a record. Pages of an earlier version do
 * not send it, and tests need not.
 */
export type Unseen<I extends readonly unknown[]> =
  I extends readonly [...infer Rest, infer Last] ? I | (null extends Last ? Unseen<Rest> : never) : I
type Answer<N extends keyof Methods> = Methods[N] extends Method<readonly unknown[], infer R> ? R : never
type Given<N extends keyof Publications> = Publications[N] extends Publication<infer I> ? I : never

// Not in benchmarks, since it costs time.
if (process.env.VITEST) forbidWaitingInside()

/**
 * Starts a server on a database of its own: embedded, or that of TEST_DATABASE_URL. Its mail server has delays and
 * faults like a real one. With `MAIL_URL: ''` there is none, and each mail becomes a file at once.
 */
export async function startTestServer(options: Options = {}, environment: Record<string, string> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'korvana-test-'))
  const url = process.env.TEST_DATABASE_URL ?? ''
  let retries = Promise.resolve()
  const retry = (): void => void (retries = retries.then(() => server.services.background.finish()).then(async () => {
    if (!server.services.closing.aborted) await passMinutes(server, 5)
  }).catch(() => pause(100).then(retry)))
  const mailServer = await startMailServer(folder, asInTheWorld(retry))
  const usual = {
    PORT: '0', DATA_DIR: folder, DATABASE_URL: url, MAIL_URL: mailServer.url, LIMIT_FACTOR: '1000',
    SECRET_KEY: '0'.repeat(64),
  }
  const settings = readSettings({ ...usual, ...environment })
  const empty = process.env.TEST_EMPTY_DATABASE
  const databaseDump = empty && !url ? new Blob([await provided(empty)]) : undefined
  const server = await startServer(settings, { throwaway: true, idle: true, databaseDump, ...options })
  const close = async () => {
    await retries
    await server.close()
    mailServer.close()
    rmSync(folder, { recursive: true, force: true })
  }
  return { ...server, folder, close }
}

/** Sends the stored mails that are due within the next `minutes` minutes. */
export async function passMinutes({ services }: Pick<Server, 'services'>, minutes: number): Promise<void> {
  const later = new Date(Date.now() + minutes * 60_000).toISOString()
  await services.db.mails.updateAll({ dueAt: before(later) }, (mail) => void (mail.dueAt = mail.createdAt))
  await jobs.sendWaitingMails.run(services, new Date())
}

export const testServer = (environment: Record<string, string> = {}) => startTestServer({}, environment)

/** Creates a page without a window: the page's own connection and cache, connected to a running server. */
export function testPage(server: Pick<Server, 'address'>, headers: Record<string, string> = {}, protocols?: string) {
  const cache = new Cache()
  let login: Login | undefined
  const sockets: WebSocket[] = []
  const connection = new ServerConnection({
    open() {
      sockets.push(new WebSocket(`${server.address.replace(/^http/, 'ws')}/socket`, protocols, { headers }))
      // Ignores errors, as a browser does: a page whose server has ended tries to reconnect in vain.
      return sockets.at(-1)!.on('error', () => {}) as never
    },
    cache,
    login: () => login,
    loginEnded: () => (login = undefined),
  })
  const call = async <N extends keyof Methods>(name: N, ...args: Args<N>) =>
    (await callAtOnce({ cache, connection, login: () => login }, name, args)) as Answer<N>

  return {
    cache,
    connection,
    call,
    /** Resolves when the publication has sent its documents. */
    subscribe: <N extends keyof Publications>(name: N, ...args: Given<N>) =>
      new Promise<() => void>((resolve) => {
        const close = connection.open(name, args, () => resolve(close))
      }),
    signIn: async (email: string, password: string) => (login = await call('login', email, password)),
    /** Returns the sockets that this page has had, the current one last. */
    sockets: () => sockets,
    close: () => connection.stop(),
  }
}

export type TestPage = ReturnType<typeof testPage>

export const memberPassword = 'contraseña'
let hashed: Promise<string> | undefined

/** Creates a trainer or a client with a record, and signs him in on a page of his own. */
export async function testMember(server: Server, role: Role, name: string, record: object = {}) {
  const { db } = server.services
  const email = `${unique(name).toLowerCase()}@example.com`
  const createdAt = '2026-01-01T00:00:00.000Z'
  const password = await (hashed ??= hashPassword(memberPassword))
  const stored = { email, emailKey: email, roles: [role], logins: [], createdAt, password }
  const { _id: accountId } = await db.accounts.insert(stored)
  // Trainers have a phone number, as after the first-run wizard.
  const personalData = { name, surname: 'Gil', email, ...(role !== 'client' && { phone: '600' }) }
  // Not typed, since the given fields make it the record of a client or of a trainer.
  const person = { userId: accountId, personalData, subscriptionData: {}, createdAt, ...record } as never
  const { _id: id } = role === 'client' ? await db.clients.insert(person) : await db.professionals.insert(person)
  const page = testPage(server)
  await page.signIn(email, memberPassword)
  return { ...page, id, accountId, email }
}

let count = 0
/** Returns a text that no other test uses, since tests share a database, and each creates its own people. */
export const unique = (name: string) => `${name}${process.pid.toString(36)}${(count++).toString(36)}`

/** Lists the fields of a record in alphabetical order, with those of its parts behind a colon. */
export function fieldsOf(record: object | undefined): string {
  const parts = Object.entries(record ?? {}).map(([name, value]) => {
    const inner = isRecord(value) && name !== 'landingInfo' ? Object.keys(value).sort().join(' ') : ''
    return inner ? `${name}: ${inner}` : name
  })
  return parts.sort().join('; ')
}
