import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { watchEffect } from 'vue'
import WebSocket from 'ws'
import { Cache } from '@/client/platform/connection/cache'
import { ServerConnection } from '@/client/platform/connection/serverConnection'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import { readSettings } from '@/server/platform/settings'
import { hashToken } from '@/server/platform/tokens'
import { transaction } from '@/server/platform/transaction'
import { type Server, startServer } from '@/server/server'
import { startCompanion } from '../companion'
import { runPostgres } from '../server/postgres'
import { median, tell } from './figures'

/** Measures how the built server, in a process of its own, serves crowds of pages. */

const crowd = 5000
/** `TRUST_PROXY` lets each page come from another address. */
const settings = { PORT: '0', LIMIT_FACTOR: '1000', TRUST_PROXY: '1' }
const token = 'the token of every page'

async function enrol({ services }: Server): Promise<void> {
  await transaction(services, async ({ db }) => {
    for (let i = 0; i < crowd; i++) {
      const [userId, email, professionalId] = [`account${i}`, `${i}@example.com`, `trainer${Math.floor(i / 50)}`]
      const logins = [{ hash: hashToken(token), createdAt: now() }]
      const personalData = { name: 'Ana', surname: 'Gil', email }
      const account = { _id: userId, email, emailKey: email, password: '', logins, createdAt: now() }
      await db.accounts.insert({ ...account, roles: ['client'] })
      const client = { _id: `client${i}`, userId, personalData, subscriptionData: { professionalId } }
      await db.clients.insert(client as Client)
      if (i % 50) continue
      const trainer = { _id: professionalId, userId: professionalId, personalData, subscriptionData: {} }
      await db.professionals.insert(trainer as Professional)
    }
  })
}

async function startProcess(environment: Record<string, string>) {
  const program = startCompanion([process.execPath, 'build/server/main.js'], { env: environment })
  const [, port] = await program.printed(/Korvana: \S+:(\d+)/)
  return { socket: `ws://127.0.0.1:${port}/socket`, end: program.end }
}

/** Opens a client's page, with the subscriptions that all screens of a client have. */
function clientPage(socket: string, index: number) {
  const cache = new Cache()
  const accountId = `account${index}`
  const headers = { 'X-Forwarded-For': `10.0.${index >> 8}.${index % 256}` }
  const open = () => new WebSocket(socket, { headers }).on('error', () => {}) as never
  const connection = new ServerConnection({ open, cache, login: () => ({ accountId, token }), loginEnded() {} })
  const record = () => cache.collection('clients').get(`client${index}`)
  const wanted = { account: [], clientProfileByUserIdBasic: [accountId], singleProfessionalForClient: [] }
  const served = Promise.all(Object.entries(wanted).map(([name, args]) =>
    new Promise<void>((ready) => connection.open(name, args, ready))))
    .then(() => record() ?? Promise.reject(new Error('A page was not given its record')))
  return { served, record, close: () => connection.stop() }
}

async function comeBack(socket: string, database: string): Promise<void> {
  const start = performance.now()
  const pages = Array.from({ length: crowd }, (_, index) => clientPage(socket, index))
  await Promise.all(pages.map(({ served }) => served))
  tell(`${crowd} pages that come back at once are served, ${database}`, (performance.now() - start) / 1000, ' s')
  for (const page of pages) page.close()
}

async function reachOthers({ services: { db } }: Server, socket: string): Promise<void> {
  const pages = Array.from({ length: 500 }, (_, index) => clientPage(socket, index))
  await Promise.all(pages.map(({ served }) => served))
  const delays: number[] = []
  for (const { record } of pages) {
    watchEffect(() => {
      const due = Number(record()?.personalData.name)
      if (due) delays.push(performance.now() - due)
    })
  }
  const writes = []
  const start = performance.now()
  for (let i = 0; i < 2500; i++) {
    const due = start + i * 2
    if (due > performance.now()) await pause(due - performance.now())
    writes.push(db.clients.update(`client${i % pages.length}`, ({ personalData }) => (personalData.name = `${due}`)))
  }
  await Promise.all(writes)
  await pause(2000)
  tell('a write in the page of another process, at 500 a second', median(delays), ' ms')
  for (const page of pages) page.close()
}

async function inFolder(work: (folder: string) => Promise<void>): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'korvana-bench-'))
  await work(folder).finally(() => rmSync(folder, { recursive: true, force: true }))
}

const postgres = await runPostgres()
await inFolder(async (DATA_DIR) => {
  const environment = { ...settings, DATA_DIR, DATABASE_URL: postgres.address, SECRET_KEY: '0'.repeat(64) }
  const here = await startServer(readSettings(environment), { idle: true })
  await enrol(here)
  const there = await startProcess(environment)
  await comeBack(there.socket, 'PostgreSQL')
  await reachOthers(here, there.socket)
  await Promise.all([here.close(), there.end()])
})
await postgres.end()

await inFolder(async (DATA_DIR) => {
  const environment = { ...settings, DATA_DIR, DATABASE_URL: '' }
  const before = await startServer(readSettings(environment), { idle: true })
  await enrol(before)
  await before.close()
  const restarted = await startProcess(environment)
  await comeBack(restarted.socket, 'embedded')
  await restarted.end()
})
