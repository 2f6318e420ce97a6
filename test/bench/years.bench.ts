import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'
import WebSocket from 'ws'
import { bodyWeightId, eachGirth } from '@/both/evolution/metrics'
import { compression } from '@/both/platform/chunks'
import { Cache } from '@/client/platform/connection/cache'
import { ServerConnection } from '@/client/platform/connection/serverConnection'
import { randomId } from '@/client/platform/randomId'
import { now } from '@/collections/types'
import { jobs, type Methods } from '@/server/declarations'
import { midnight } from '@/server/demo/days'
import { entryDate } from '@/server/demo/evolution/checks'
import { loggedCardio, loggedWorkout } from '@/server/demo/planning/results'
import type { FileKey } from '@/server/platform/files/callers'
import { quotaJobs } from '@/server/platform/limits/quota'
import { forgetOldCalls } from '@/server/platform/once'
import { readSettings } from '@/server/platform/settings'
import { type Server, startServer } from '@/server/server'
import { findPostgres } from '../programs'
import { runPostgres } from '../server/postgres'
import { type Opening, recordOpening } from './browser'
import { median } from './figures'
import { accountOf, activeClients, fillStudio, month, tenYears, token, trainerId, workout } from './grownStudio'
import { processorTimes } from './processor'
import { startProgram } from './program'

/**
 * Compares the costs of a studio after ten years with those of the same 400 clients after their first month: each
 * action, screen, nightly job, start and backup. Old data should cost nobody anything. The processor time is that of
 * the server and its database together, which a busy machine changes least. It takes a quarter of an hour, and half of
 * that with `DATABASE=embedded` or `DATABASE=PostgreSQL`.
 */

interface Cost {
  processor: number
  wait: number
  kilobytes: number
}

interface Studio {
  environment: Record<'DATA_DIR' | 'DATABASE_URL', string>
  costs: Map<string, Cost[]>
}

// Actions. Each round has another of the clients who came first, so that no record was read just before.

interface Place {
  trainer: Page
  page: Page
  /** The client whose page this is, and whom the trainer has opened. */
  clientId: string
  address: string
  turn: number
  /** The client's task that is completed next. */
  task?: string
}

const zone = 'Europe/Madrid'
const { name: title, description, exercises } = workout
const check = { ...eachGirth(''), waist: '70', metrics: { [bodyWeightId]: '65' } }
const general = { comments: 'Muy bien', rpe: '8', time: { hours: '0', minutes: '50', seconds: '0' } }
const begun = { exercises, resultGeneral: { comments: '', time: { hours: '', minutes: '', seconds: '' } } }
const run = { type: 'cardio', title: 'Correr', activity: 'Running', cardioText: '8 km', date: midnight(0) }
const photo = readFileSync('server/demo/pictures/progress/marta-1-front.jpg')

async function sendPhoto({ page, clientId, address }: Place): Promise<unknown> {
  const file = { name: 'foto.jpg', type: 'image/jpeg', size: photo.length, small: photo.toString('base64') }
  const id = await page.call('uploadImage', file, { type: 'bodyPhoto', clientId })
  const { key } = (await page.call('fileKey')) as FileKey
  const { ok } = await fetch(`${address}/files/uploads/${String(id)}`, {
    method: 'PATCH',
    headers: {
      'Cookie': `files-${accountOf(clientId)}=${key}`, 'Tus-Resumable': '1.0.0', 'Upload-Offset': '0',
      'Content-Type': 'application/offset+octet-stream',
    },
    body: new Uint8Array(photo),
  })
  if (!ok) throw new Error('A photo was refused')
  return id
}

const presses: Record<string, (place: Place) => Promise<unknown>> = {
  'a workout is planned': async (place) => {
    const { trainer, clientId } = place
    const planned = { name: title, description, exercises }
    const event = { type: 'workout', clientId, title, date: midnight(0), workout: planned }
    place.task = String(await trainer.call('addEventToClient', event))
  },
  'it is logged': ({ page, task }) =>
    page.call('setWorkoutResults', task, loggedWorkout(workout, 3).exercises, general, [], begun),
  'a run is planned': async (place) => {
    place.task = String(await place.trainer.call('addEventToClient', { ...run, clientId: place.clientId }))
  },
  'it is ticked': ({ page, task }) => page.call('setResults', task, loggedCardio(8, 45, 0)),
  'an exercise is looked up in earlier workouts': ({ page }) =>
    page.call('getExerciseHistory', 'exerciseId' in exercises[0]! ? exercises[0].exerciseId : ''),
  'a measurement is entered': ({ page, clientId }) =>
    page.call('newBodyStats', clientId, false, check, entryDate(0), zone),
  'three photos are sent': async (place) => {
    const sent = [await sendPhoto(place), await sendPhoto(place), await sendPhoto(place)]
    await place.page.call('newPhotosForClient', place.clientId, ...sent, false, entryDate(0))
  },
  'a message to a client': ({ trainer, clientId }) =>
    trainer.call('addMessage', '¿Qué tal ha ido hoy?', clientId, 'clients'),
  'it is read': ({ page, clientId }) => page.call('readMessage', trainerId, clientId),
  'it is answered': ({ page }) => page.call('addMessage', 'Muy bien, gracias.', trainerId),
  'a session of a voucher is redeemed': ({ trainer, clientId }) => {
    const session = { sessionDate: entryDate(0), comment: '', professionalId: trainerId }
    return trainer.call('redeemSessionVoucherToClient', clientId, 'voucher0', session)
  },
  'a run is planned for each day of 12 weeks': ({ trainer, clientId }) =>
    trainer.call('addEventToClient', { ...run, clientId }, Array.from({ length: 84 }, (_, day) => midnight(day + 1))),
}

const pressesForMany: typeof presses = {
  'a class is planned for 100 clients': ({ trainer }) =>
    trainer.call('createMeeting', 'public', midnight(7), 'Clase', '', midnight(7), 60, zone,
      activeClients.slice(0, 100), '', 'online', 'live', false, 0),
  'a message to all clients': ({ trainer }) => {
    const all = activeClients.map((_id) => ({ _id }))
    return trainer.call('addMessageToMultipleClients', 'Mañana abrimos a las ocho.', 'clients', all)
  },
  'all clients are given a metric': async ({ trainer, turn }) => {
    const metric = { id: `metric${turn}`, name: `Métrica ${turn}`, unit: 'cm', date: now() }
    await trainer.call('newCustomMetricForProfessional', metric)
    await trainer.call('updateCustomMetricForAllClients')
  },
}

// Screens. After the first one, a phone also fetches what it stores for a day offline, unless it is in the background.

const client = activeClients[0]!
const [phone, desk] = [{ isBehind: true }, { screen: 'desk' }] as const
const [agenda, home] = ['a client opens her agenda', 'a trainer opens the home page']
const screens: Record<string, [person: string, path: string, options?: Parameters<typeof recordOpening>[3]]> = {
  [agenda]: [client, '/dashboard-cliente', phone],
  'her agenda, and what is fetched ahead': [client, '/dashboard-cliente'],
  'her progress': [client, '/metricas', phone],
  'her chat': [client, '/chat', phone],
  [home]: [trainerId, '/home-profesional', desk],
  'the list of clients': [trainerId, '/clientes', desk],
  'the chat': [trainerId, '/chat', desk],
  'the month': [trainerId, '/home-profesional/schedule', desk],
  'the calendar of a client': [trainerId, `/clientes/${client}/planificacion`, desk],
  'the progress of a client': [trainerId, `/clientes/${client}/evolucion`, desk],
}

const loginOf = (person: string) => ({ accountId: accountOf(person), token })

/** Returns the requests with which the same page opens for another client, or shows that client. */
const openingFor = (opening: Opening, clientId: string): Opening =>
  JSON.parse(JSON.stringify(opening).replaceAll(client, clientId)) as Opening

function enter(address: string, person: string) {
  let bytes = 0
  const connection = new ServerConnection({
    cache: new Cache(),
    login: () => loginOf(person),
    loginEnded() {
      throw new Error(`${person} is signed out`)
    },
    open: () => new WebSocket(`${address.replace('http', 'ws')}/socket`, compression)
      .on('message', (data: ArrayBuffer) => (bytes += data.byteLength)) as never,
  })
  const call = (name: keyof Methods, ...args: unknown[]) => connection.call(name, args, randomId())
  return {
    call,
    open: ({ messages }: Opening) => Promise.all(messages.map(([kind, , name = '', args = []]) => {
      if (kind === 'open') return new Promise<void>((ready, refused) => connection.open(name, args, ready, refused))
      return kind === 'call' && name !== 'resume' ? call(name as keyof Methods, ...args) : undefined
    })),
    received: () => bytes,
    close: () => connection.stop(),
  }
}
type Page = ReturnType<typeof enter>

// Measurements. The two studios take turns, so that other work of the machine affects both.

/** Creates the data of a studio after `days` days, on a database of its own. */
async function createStudio(days: number, postgres: string): Promise<Studio> {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'korvana-bench-'))
  process.once('exit', () => rmSync(DATA_DIR, { recursive: true, force: true }))
  if (postgres) {
    const admin = new pg.Client(postgres)
    await admin.connect()
    await admin.query(`CREATE DATABASE days${days}`)
    await admin.end()
  }
  const DATABASE_URL = postgres.replace('/postgres?', `/days${days}?`)
  const environment = { PORT: '0', DATA_DIR, DATABASE_URL, SECRET_KEY: '0'.repeat(64), LIMIT_FACTOR: '1000' }
  const server = await startServer(readSettings(environment))
  await fillStudio(server.services, days)
  await server.close()
  return { environment, costs: new Map() }
}

/** Returns the processor time of server and database together. PostgreSQL works for only one studio at a time. */
const workedBy = (pid?: number) => () =>
  processorTimes().database + (pid ? processorTimes(pid).server : processorTimes().load)

async function note(
  { costs }: Studio, what: string, worked: () => number, act: () => Promise<unknown>, received = () => 0,
): Promise<void> {
  const [before, bytes, start] = [worked(), received(), performance.now()]
  await act()
  const wait = performance.now() - start
  let [last, end] = [0, worked()]
  // Waits for work that follows the answer, because it costs time as well.
  for (; end - last > 20; end = worked()) {
    last = end
    await pause(100)
  }
  const cost = { processor: end - before, wait, kilobytes: (received() - bytes) / 1000 }
  costs.set(what, [...costs.get(what) ?? [], cost])
}

async function measurePages(studios: Studio[]): Promise<void> {
  const programs: Awaited<ReturnType<typeof startProgram>>[] = []
  for (const { environment } of studios) programs.push(await startProgram(environment))
  const each = async (act: (studio: Studio, address: string, worked: () => number) => Promise<void>) => {
    for (const [index, { address, pid }] of programs.entries()) await act(studios[index]!, address, workedBy(pid))
  }

  const openings: Record<string, Opening> = {}
  for (const [name, [person, path, options]] of Object.entries(screens)) {
    const opening = (openings[name] = await recordOpening(programs.at(-1)!.address, loginOf(person), path, options))
    for (const clientId of activeClients.slice(0, 9)) {
      await each(async (studio, address, worked) => {
        const page = enter(address, person === client ? clientId : person)
        await note(studio, name, worked, () => page.open(openingFor(opening, clientId)), page.received)
        page.close()
      })
    }
  }

  for (const [turn, clientId] of activeClients.slice(0, 15).entries()) {
    const places = new Map<Studio, Place>()
    await each(async (studio, address) => {
      const [trainer, page] = [enter(address, trainerId), enter(address, clientId)]
      await Promise.all([trainer.open(openings[home]!), page.open(openingFor(openings[agenda]!, clientId))])
      places.set(studio, { trainer, page, clientId, address, turn })
    })
    for (const [name, press] of Object.entries(turn % 5 ? presses : { ...presses, ...pressesForMany })) {
      await each(async (studio, _, worked) => {
        const place = places.get(studio)!
        await note(studio, name, worked, () => press(place), () => place.trainer.received() + place.page.received())
      })
    }
    for (const { trainer, page } of places.values()) for (const one of [trainer, page]) one.close()
  }
  for (const program of programs) await program.end()
}

async function measureJobs(studios: Studio[]): Promise<void> {
  const servers: Server[] = []
  for (const { environment } of studios) servers.push(await startServer(readSettings(environment), { idle: true }))
  const [since, due] = [new Date(midnight(0)), new Date(Date.parse(midnight(0)) + 8 * 3_600_000)]
  for (let turn = 0; turn < 3; turn++) {
    for (const [name, job] of Object.entries({ forgetOldCalls, ...quotaJobs, ...jobs })) {
      for (const [index, { services }] of servers.entries()) {
        await note(studios[index]!, `the job ${name}`, workedBy(), () => job.run(services, due, since))
      }
    }
  }
  for (const server of servers) await server.close()
}

async function measureStart(studios: Studio[]): Promise<void> {
  for (let turn = 0; turn < 5; turn++) {
    for (const studio of studios) {
      let program: Awaited<ReturnType<typeof startProgram>> | undefined
      const worked = () => processorTimes().database + (program ? processorTimes(program.pid).server : 0)
      await note(studio, 'the server starts', worked, async () => {
        program = await startProgram(studio.environment)
        await fetch(`${program.address}/api/health`)
      })
      await program?.end()
    }
  }
}

async function measureBackup(studios: Studio[]): Promise<void> {
  for (const studio of studios) {
    const { DATA_DIR, DATABASE_URL } = studio.environment
    const archive = `${DATA_DIR}.backup`
    const dump = join(dirname(realpathSync(findPostgres().postgres)), 'pg_dump')
    const command = DATABASE_URL
      ? [dump, '--format=custom', `--file=${archive}`, DATABASE_URL]
      : ['tar', '-czf', archive, '-C', DATA_DIR, '.']
    await note(studio, 'a backup', workedBy(), () => Promise.resolve(execFileSync(command[0]!, command.slice(1))))
    rmSync(archive)
  }
}

/** Returns a table of the costs in a new studio and after ten years, and of their ratio. */
function table(measured: Record<string, Studio[]>): string {
  const [one = []] = Object.values(measured)
  const figure = (studios: Studio[], what: string, of: keyof Cost) =>
    studios.map(({ costs }) => median(costs.get(what)!.map((cost) => cost[of])))
  const text = (value: number) => value.toFixed(Math.abs(value) < 10 ? 1 : 0)
  const ofKind = (kind: string) => [`${kind}: processor, ms`, 'ten years', 'ratio', 'wait, ms', 'ten years']
  const heading = ['', ...Object.keys(measured).flatMap(ofKind), 'sent, kB', 'ten years']
  const rows = [...one[0]!.costs.keys()].map((what) => [
    what,
    ...Object.values(measured).flatMap((studios) => {
      const [before = 0, after = 0] = figure(studios, what, 'processor')
      return [before, after, after / before, ...figure(studios, what, 'wait')].map(text)
    }),
    ...figure(one, what, 'kilobytes').map(text),
  ])
  const line = heading.map((_, column) => (column ? '--:' : '--'))
  return [heading, line, ...rows].map((cells) => `| ${cells.join(' | ')} |`).join('\n')
}

// Exits on these signals, so that the data of ten years is deleted.
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(1))
const chosen = (kind: string) => (process.env.DATABASE ?? kind) === kind
const measured: Record<string, Studio[]> = {}
const postgres = chosen('PostgreSQL') ? await runPostgres('autovacuum=off') : undefined
for (const [kind, address] of Object.entries({ PostgreSQL: postgres?.address ?? '', embedded: '' })) {
  if (!chosen(kind)) continue
  const studios = (measured[kind] = [await createStudio(month, address), await createStudio(tenYears, address)])
  await measurePages(studios)
  await measureJobs(studios)
  await measureStart(studios)
  await measureBackup(studios)
}
await postgres?.end()
console.log(table(measured))
