import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads'
import pg from 'pg'
import WebSocket from 'ws'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import type { Services } from '@/server/platform/services'
import { readSettings } from '@/server/platform/settings'
import { hashToken } from '@/server/platform/tokens'
import { transaction } from '@/server/platform/transaction'
import { startServer } from '@/server/server'
import { startCompanion } from '../companion'
import { runPostgres } from '../server/postgres'
import { median, tell } from './figures'
import { processorTimes } from './processor'

/**
 * Measures how many chat messages one, two and four processes take on one PostgreSQL while everybody writes, and what
 * each message costs: a machine takes no more than its cores have time for. `OTHER_BUILD` names the `build` folder of
 * another version, which is measured in turns with this one.
 */

const trainers = 100
const clientsOfEach = 3
const token = 'the token of every page'
const threads = 2
const rounds = Number(process.env.ROUNDS ?? 1)

interface Load {
  sockets: string[]
  thread: number
}

if (isMainThread) await measure()
else void writeMessages(workerData as Load)

async function measure(): Promise<void> {
  const postgres = await runPostgres(
    'fsync=on', 'shared_preload_libraries=pg_stat_statements', 'pg_stat_statements.track_utility=on',
  )
  const builds = [process.env.OTHER_BUILD, 'build'].filter((build) => build !== undefined)
  const results = new Map<string, number[]>()
  const note = (what: string, value: number) => results.set(what, [...results.get(what) ?? [], value])
  const places = await Promise.all(builds.map((build, index) => prepare(build, index, postgres.address)))
  for (let round = 0; round < rounds; round++) {
    for (const processes of [1, 2, 4]) {
      for (const { build, environment, statistics } of places) {
        const about = `${processes} process${processes > 1 ? 'es' : ''}${builds[1] ? ` of ${build}` : ''}`
        const { perSecond, statements, costs } = await run(build, environment, processes, statistics)
        note(`messages a second, ${about}`, perSecond)
        note(`statements for a message, ${about}`, statements)
        for (const [part, cost] of costs) note(`processor time for a message, ${part}, in ms, ${about}`, cost)
      }
    }
  }
  for (const [what, values] of results) tell(what, median(values))
  for (const { end } of places) await end()
  await postgres.end()
}

async function prepare(build: string, index: number, address: string) {
  const folder = mkdtempSync(join(tmpdir(), 'korvana-bench-'))
  const admin = new pg.Client(address)
  await admin.connect()
  await admin.query(`CREATE DATABASE studio${index}`)
  await admin.end()
  const url = address.replace('/postgres?', `/studio${index}?`)
  const environment = {
    PORT: '0', DATA_DIR: folder, DATABASE_URL: url, SECRET_KEY: '0'.repeat(64), LIMIT_FACTOR: '1000000',
  }
  const program = startCompanion([process.execPath, join(build, 'server/main.js')], { env: environment })
  await program.printed(/Korvana: /)
  await program.end()
  const server = await startServer(readSettings(environment), { idle: true })
  await enrol(server.services)
  await server.close()
  const statistics = new pg.Client(url)
  await statistics.connect()
  await statistics.query('CREATE EXTENSION pg_stat_statements')
  const end = async () => {
    await statistics.end()
    rmSync(folder, { recursive: true, force: true })
  }
  return { build, environment, statistics, end }
}

async function enrol(services: Services): Promise<void> {
  await transaction(services, async ({ db }) => {
    const enter = async (kind: 'client' | 'professional', name: string) => {
      const email = `${name}@example.com`
      const logins = [{ hash: hashToken(token), createdAt: now() }]
      await db.accounts.insert({
        _id: `account-${name}`, email, emailKey: email, password: '', logins, createdAt: now(), roles: [kind],
      })
      const personalData = { name, surname: 'Gil', email, notes: 'Entrena por las tardes. '.repeat(100) }
      return { _id: name, userId: `account-${name}`, personalData, notifications: { chat: true } }
    }
    for (let trainer = 0; trainer < trainers; trainer++) {
      const professionalId = `trainer${trainer}`
      const person = await enter('professional', professionalId)
      await db.professionals.insert({ ...person, subscriptionData: {} } as unknown as Professional)
      for (let client = 0; client < clientsOfEach; client++) {
        const member = await enter('client', `client${trainer}-${client}`)
        await db.clients.insert({ ...member, subscriptionData: { professionalId } } as unknown as Client)
      }
    }
  })
}

async function run(build: string, environment: Record<string, string>, count: number, statistics: pg.Client) {
  const programs = Array.from({ length: count }, () =>
    startCompanion([process.execPath, join(build, 'server/main.js')], { env: environment }))
  const ports = await Promise.all(programs.map(async (program) => (await program.printed(/Korvana: \S+:(\d+)/))[1]))
  const sockets = ports.map((port) => `ws://127.0.0.1:${port}/socket`)
  const writers = Array.from({ length: threads }, (_, thread) =>
    new Worker(fileURLToPath(import.meta.url), { workerData: { sockets, thread } satisfies Load }))
  let answered = 0
  for (const writer of writers) writer.on('message', (more: number) => (answered += more))
  // The first message of a writer means that all its pages are served.
  await Promise.all(writers.map((writer) => once(writer, 'message')))
  await pause(2000)

  const asked = async () => {
    const { rows: [row] } = await statistics.query<{ calls: number }>(`SELECT sum(calls)::int AS calls
      FROM pg_stat_statements WHERE dbid = (SELECT oid FROM pg_database WHERE datname = current_database())`)
    return row!.calls
  }
  const [start, answeredBefore, askedBefore] = [performance.now(), answered, await asked()]
  const used = processorTimes()
  await pause(5000)
  const [seconds, messages] = [(performance.now() - start) / 1000, answered - answeredBefore]
  const costs = Object.entries(processorTimes()).map(([part, time]) =>
    [part, (time - used[part as keyof typeof used]) / messages] as const)
  const statements = (await asked()) - askedBefore
  await Promise.all(writers.map((writer) => writer.terminate()))
  await Promise.all(programs.map((program) => program.end()))
  return { perSecond: messages / seconds, statements: statements / messages, costs }
}

/** Writes messages through bare sockets, which cost next to nothing. Each sends the next once the last is answered. */
async function writeMessages({ sockets, thread }: Load): Promise<void> {
  // The first client of each trainer only reads, because two partners hardly ever write to each other in the same
  // millisecond. All processes serve the same number of pages of every kind.
  const pages = Array.from({ length: trainers }, (_, trainer) => {
    const [reader, ...clients] = Array.from({ length: clientsOfEach }, (_, client) => `client${trainer}-${client}`)
    const own = `trainer${trainer}`
    return [
      ...clients.map((client) => ({ own: client, partner: own, tab: [], isSilent: false })),
      { own, partner: reader!, tab: ['clients'], isSilent: false },
      { own: reader!, partner: own, tab: [], isSilent: true },
    ].map((page, place) => ({ ...page, socket: sockets[(trainer + place) % sockets.length]! }))
  }).filter((_, trainer) => trainer % threads === thread).flat()
  const writers = await Promise.all(pages.map(async ({ own, partner, tab, isSilent, socket }) => {
    const ask = await openPage(socket)
    await ask('call', 'resume', [`account-${own}`, token])
    await ask('open', 'account', [])
    await ask('open', 'allConversationsClients', tab.length ? ['all'] : [])
    await ask('open', 'allMessagesOfId', [partner, 20])
    return isSilent ? [] : [() => ask('call', 'addMessage', ['¿Qué tal ha ido hoy?', partner, ...tab])]
  }))

  let answered = 0
  const port = parentPort!
  setInterval(() => {
    port.postMessage(answered, [])
    answered = 0
  }, 100)
  await Promise.all(writers.flat().map(async (write) => {
    for (;; answered++) await write()
  }))
}

async function openPage(address: string) {
  const socket = new WebSocket(address)
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  let last = 0
  let answer: (() => void) | undefined
  socket.on('message', (data: Buffer) => {
    const text = data.toString()
    if (text.includes(`["refused",${last},`)) throw new Error(text)
    if (text.includes(`["answer",${last}`) || text.includes(`["ready",${last},`)) answer?.()
  })
  return (kind: 'call' | 'open', name: string, args: unknown[]) => {
    const seed = kind === 'call' ? [`seed${Math.random().toString(36).slice(2)}00000`.slice(0, 20)] : []
    socket.send(JSON.stringify([kind, ++last, name, args, ...seed]))
    return new Promise<void>((resolve) => (answer = resolve))
  }
}
