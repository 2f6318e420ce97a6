import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import WebSocket from 'ws'
import { compression } from '@/both/platform/chunks'
import { Cache } from '@/client/platform/connection/cache'
import { type CallError, type Login, ServerConnection } from '@/client/platform/connection/serverConnection'
import { randomId } from '@/client/platform/randomId'
import type { CalEvent } from '@/collections/calEvents'
import type { Professional } from '@/collections/professionals'
import type { LiveSession } from '@/collections/sessions'
import { now } from '@/collections/types'
import type { Workout } from '@/collections/workouts'
import { hashPassword } from '@/server/account/passwords'
import type { Methods, Publications } from '@/server/declarations'
import { daysFromNow, midnight } from '@/server/demo/days'
import { loggedWorkout } from '@/server/demo/planning/results'
import { simple } from '@/server/demo/training/items'
import type { FileKey } from '@/server/platform/files/callers'
import { inGroups } from '@/server/platform/groups'
import { readSettings } from '@/server/platform/settings'
import { hashToken } from '@/server/platform/tokens'
import { transaction } from '@/server/platform/transaction'
import { startServer } from '@/server/server'
import { catalogue } from '@/server/training/catalogue'
import { memberPassword } from '../server/support'
import { type Opening, recordOpening, startBrowser } from './browser'
import { processorTimes } from './processor'
import { startProgram } from './program'
import { trainedForAYear } from './studio'

/**
 * Checks that the usual limits do not hinder honest people on the smallest machine: one core, 1 GB, the embedded
 * database. Nobody may be refused, disconnected or turned away, or have to wait because of a limit. If waits are long,
 * the scene is played again without limits, which tells how slow the machine itself is. `npm run bench -- honest` plays
 * all scenes, and `SCENE=gym` only one.
 */

// The people.

const folder = mkdtempSync(join(tmpdir(), 'korvana-bench-'))
const settings = { DATA_DIR: folder, DATABASE_URL: '', SECRET_KEY: '0'.repeat(64), TRUST_PROXY: '1' }
const token = 'the token of every page'
const studios = 10
/** The number of one more studio, which has 2,000 clients. */
const large = studios
const sizeOf = (studio: number) => (studio === large ? 2000 : 60)

/** A person's own ids begin with the result, so that the requests of one page can be rewritten for another person. */
const trainerOf = (studio: number) => `trainer${String(studio).padStart(2, '0')}`
const clientOf = (studio: number, index: number) => `client${String(studio * 10_000 + index).padStart(6, '0')}`
const accountOf = (person: string) => `${person}account`

const workoutOf = (team: string): Workout => ({
  _id: `${team}workout`, owner: team, team, ownerName: 'Laura Gil', public: false, removed: false,
  createdAt: now(), updatedAt: now(), name: 'Pierna', description: '',
  exercises: catalogue.slice(0, 8).map(({ name }) => simple(name, 4, '10 reps', 60, 'Despacio.')),
})
const classOf = (team: string): LiveSession => ({
  _id: `${team}class`, title: 'Pilates', details: '', duration: 60, sessionType: 'face2face', joinURL: '',
  date: daysFromNow(1), day: midnight(1), timeZone: 'Europe/Madrid', participants: [], public: true, limit: 0,
  tags: 'public', owner: team, team, removed: false, createdAt: now(),
})
const eventOf = (clientId: string, workout: Workout, day: number): CalEvent => ({
  _id: `${clientId}day${day}`, clientId, type: 'workout', title: workout.name, date: midnight(day), completed: day < 0,
  workout: day < 0 ? loggedWorkout(workout, -day) : workout, removed: false, createdAt: now(),
})

async function enrol(): Promise<void> {
  const server = await startServer(readSettings({ ...settings, PORT: '0' }), { idle: true })
  const password = await hashPassword(memberPassword)
  const account = (person: string, role: 'client' | 'professional') => {
    const email = `${person}@example.com`
    const logins = [{ hash: hashToken(token), createdAt: now() }]
    return { _id: accountOf(person), email, emailKey: email, password, logins, createdAt: now(), roles: [role] }
  }
  for (let studio = 0; studio <= large; studio++) {
    const team = trainerOf(studio)
    const ids = Array.from({ length: sizeOf(studio) }, (_, index) => clientOf(studio, index))
    const days = studio === large ? [0, 1] : Array.from({ length: 21 }, (_, index) => index - 14)
    const workout = workoutOf(team)
    await transaction(server.services, async ({ db }) => {
      await db.accounts.insertMissing([account(team, 'professional'), ...ids.map((id) => account(id, 'client'))])
      const personalData = { name: 'Laura', surname: 'Gil', email: `${team}@example.com`, phone: '600' }
      const trainer = { _id: team, userId: accountOf(team), createdAt: now(), subscriptionData: {}, personalData }
      await db.professionals.insert(trainer as Professional)
      await db.clients.insertMissing(ids.map((_id, index) =>
        ({ ...trainedForAYear(team, index), _id, userId: accountOf(_id) })))
      await db.workouts.insert(workout)
      await db.liveSessions.insert(classOf(team))
    })
    for (const some of inGroups(ids)) {
      await server.services.db.calEvents.insertMissing(some.flatMap((id) =>
        days.map((day) => eventOf(id, workout, day))))
    }
  }
  await server.close()
}

// The machine.

/** The limits that Node.js chooses by itself on a machine with 1 GB. */
const memory = ['--max-old-space-size=512', '--max-semi-space-size=4']
const core = existsSync('/usr/bin/taskset') ? ['taskset', '--cpu-list', String(availableParallelism() - 1)] : []

async function startSmallest(factor: number, port = '0') {
  const environment = { ...settings, PORT: port, LIMIT_FACTOR: String(factor) }
  const program = await startProgram(environment, [...core, process.execPath, ...memory])
  return {
    ...program,
    worked: () => processorTimes(program.pid).server,
    megabytes: () => Number(/VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${program.pid}/status`, 'utf8'))?.[1]) / 1024,
  }
}

// The pages of these people.

/** Returns a photo as large as one from a phone, after the page has reduced it. */
async function takePhoto(address: string): Promise<Uint8Array> {
  const browser = await startBrowser({ address })
  const page = await browser.newPage('phone')
  await page.goto('/privacy-policy')
  const photo = await page.screenshot({ type: 'jpeg', quality: 100, fullPage: true })
  await browser.close()
  return photo
}
const small = readFileSync('server/demo/pictures/progress/marta-1-front.jpg').toString('base64')

const loginOf = (person: string): Login => ({ accountId: accountOf(person), token })

/** Returns the requests with which the same page opens for somebody else. */
const openingOf = (opening: Opening, team: string, person = ''): Opening =>
  JSON.parse(JSON.stringify(opening).replaceAll(clientOf(0, 0), person).replaceAll(trainerOf(0), team)) as Opening

/** Returns the requests of a later visit, when the device has cached all files but the page itself. */
const again = ({ files, messages }: Opening): Opening => ({ files: files.slice(0, 1), messages })

/** The waits and refusals that people experience in a scene. */
class Day {
  /** Milliseconds until a page has received all that it has asked for. */
  readonly openings: number[] = []
  /** Milliseconds until any other action is done. */
  readonly answers: number[] = []
  readonly refused: string[] = []
  /** Connections that the server has closed while somebody used them. */
  cutOff = 0
  /** Pages that could not connect, and calls that had to be repeated. */
  sentAway = 0
}

/** Milliseconds after which people stop waiting for an answer. */
const patience = 60_000

function enter(day: Day, server: string, person: string, from: string, { isSignedIn = true } = {}) {
  const address = server.replace('localhost', '127.0.0.1')
  const headers = { 'X-Forwarded-For': from }
  let login = isSignedIn ? loginOf(person) : undefined
  let fileKey = ''
  let isHere = true
  const lists = new Set<object>()
  /** Lists that the current connection has not brought yet. */
  const missing = new Set<object>()
  let servedAt = 0

  const connection = new ServerConnection({
    cache: new Cache(),
    login: () => login,
    loginEnded: () => void day.refused.push('The login has ended'),
    open() {
      const socket = new WebSocket(`${address.replace('http', 'ws')}/socket`, compression, { headers })
      const send = socket.send.bind(socket) as (text: string) => void
      socket.send = (text: string) => {
        // A repeated call ends like this.
        if (text.endsWith(',true]')) day.sentAway++
        send(text)
      }
      socket.on('open', () => socket.on('close', () => {
        for (const list of lists) missing.add(list)
        if (isHere) day.cutOff++
      }))
      return socket.on('error', ({ message }) => void (message.endsWith(' 429') && day.sentAway++)) as never
    },
  })

  async function wait(waits: number[], what: string, work: Promise<unknown>): Promise<unknown> {
    const begin = performance.now()
    try {
      return await Promise.race([work, pause(patience, undefined, { ref: false })])
    } catch (error) {
      return void day.refused.push(`${what}: ${(error as CallError).reason ?? String(error)}`)
    } finally {
      waits.push(performance.now() - begin)
    }
  }

  const call = (name: string, args: readonly unknown[]) => connection.call(name, args, randomId())
  const follow = (name: string, args: readonly unknown[]) => new Promise<void>((ready) => {
    const list = {}
    lists.add(list)
    missing.add(list)
    connection.open(name, args, () => {
      missing.delete(list)
      if (!missing.size) servedAt = performance.now()
      ready()
    })
  })

  async function request(path: string, init: RequestInit = {}): Promise<void> {
    const answer = await fetch(address + path, { ...init, headers: { ...headers, ...init.headers } })
    await answer.arrayBuffer()
    if (!answer.ok) throw new Error(`${path} ${answer.status}`)
  }

  async function open({ files, messages }: Opening): Promise<void> {
    const left = files.values()
    // Six files at once, as in a browser.
    const fetched = Array.from({ length: 6 }, async () => {
      for (const path of left) await request(path)
    })
    const asked = messages.map(async ([kind, , name = '', args = []]) => {
      if (kind === 'open') return follow(name, args)
      if (kind !== 'call' || name === 'resume') return undefined
      const answer = await call(name, args)
      if (name === 'fileKey') fileKey = (answer as FileKey).key
      return undefined
    })
    await Promise.all([...fetched, ...asked])
  }

  async function upload(type: string): Promise<string> {
    const file = { name: 'foto.jpg', type: 'image/jpeg', size: photo.length, small }
    const id = String(await call('uploadImage', [file, { type, clientId: person }]))
    const usual = { 'Cookie': `files-${accountOf(person)}=${fileKey}`, 'Tus-Resumable': '1.0.0' }
    await request(`/files/uploads/${id}`, { method: 'HEAD', headers: usual })
    const bytes = { ...usual, 'Upload-Offset': '0', 'Content-Type': 'application/offset+octet-stream' }
    await request(`/files/uploads/${id}`, { method: 'PATCH', headers: bytes, body: new Uint8Array(photo) })
    return id
  }

  return {
    open: (opening: Opening) => wait(day.openings, 'opening', open(opening)),
    do: (name: keyof Methods, ...args: unknown[]) => wait(day.answers, name, call(name, args)),
    read: (name: keyof Publications, ...args: unknown[]) => wait(day.answers, name, follow(name, args)),
    upload: (type: string) => wait(day.answers, 'upload', upload(type)),
    signIn: async (password = memberPassword) => {
      const given = call('login', [`${person}@example.com`, password, person]).catch((error: CallError) => {
        // A wrong password is expected to be refused.
        if (password === memberPassword || error.reason !== 'Email o contraseña incorrectos') throw error
      })
      login = (await wait(day.answers, 'login', given)) as Login | undefined
    },
    /** The time at which the page last had all its lists, or `undefined` while some are missing. */
    servedAt: () => (missing.size ? undefined : servedAt),
    leave(): void {
      isHere = false
      connection.stop()
    },
  }
}
type Page = ReturnType<typeof enter>

// The scenes.

interface Stage {
  day: Day
  address: string
  restart(): Promise<void>
}

/** Runs `live` for all people, who arrive evenly over `seconds` seconds. */
const comeOver = <T>(seconds: number, people: T[], live: (person: T, index: number) => Promise<unknown>) =>
  Promise.all(people.map(async (person, index) => {
    await pause((1000 * seconds * index) / people.length)
    await live(person, index)
  }))

/** Returns `count` clients of each studio. */
const clientsOfEach = (count: number) => Array.from({ length: studios * count }, (_, index) => {
  const studio = index % studios
  return { team: trainerOf(studio), id: clientOf(studio, Math.floor(index / studios)) }
})

async function train(page: Page, team: string, id: string, photos: unknown[] = []): Promise<void> {
  await page.read('getCalWorkout', `${id}day0`)
  const done = loggedWorkout(workoutOf(team), 3)
  const general = { comments: 'Muy bien', rpe: '8', time: { hours: '0', minutes: '50', seconds: '0' } }
  await page.do('setWorkoutResults', `${id}day0`, done.exercises, general, photos)
}

async function planWeek(page: Page, team: string, id: string): Promise<void> {
  for (const typed of ['s', 'sen', 'senta']) await page.read('allExercises', 24, typed, true, [], 'or')
  await page.read('allCalEventsPerClient', id)
  const { name, description, exercises } = workoutOf(team)
  const workout = { name, description, exercises }
  await page.do('addEventToClient', { type: 'workout', clientId: id, title: name, date: midnight(9), workout })
  await page.do('addMessage', '¡Buenos días! Ya tienes la semana en tu agenda.', id, 'clients')
}

async function monday({ day, address }: Stage): Promise<void> {
  const trainers = Array.from({ length: studios }, (_, studio) => studio)
  await Promise.all([
    comeOver(10, trainers, async (studio) => {
      const team = trainerOf(studio)
      const page = enter(day, address, team, `10.1.0.${studio}`)
      await page.open(again(openingOf(openings.trainer, team)))
      for (let index = 0; index < 20; index++) {
        await planWeek(page, team, clientOf(studio, index))
        await pause(2000)
      }
      page.leave()
    }),
    comeOver(50, clientsOfEach(40), async ({ team, id }, index) => {
      const page = enter(day, address, id, `10.2.${index >> 8}.${index % 256}`)
      await page.open(again(openingOf(openings.client, team, id)))
      await page.read('publicFutureLiveSessionsForClient')
      await page.do('addNewParticipantLiveSession', `${team}class`, id)
      await page.do('addMessage', '¡Hecho!', team)
      await train(page, team, id, index % 5 ? [] : [await page.upload('resultWorkoutPhoto')])
      await pause(5000)
      page.leave()
    }),
  ])
}

/** Restarts the server while 600 pages are open. Only the openings after the restart count. */
async function restart({ day, address, restart }: Stage): Promise<void> {
  const pages: Page[] = []
  await comeOver(20, clientsOfEach(60), async ({ team, id }, index) => {
    const page = enter(day, address, id, `10.3.${index >> 8}.${index % 256}`)
    pages.push(page)
    await page.open(again(openingOf(openings.client, team, id)))
  })
  day.openings.length = 0
  await restart()
  const begin = performance.now()
  // All connections have ended with the server. From now on, only those count that were open again.
  day.cutOff = 0
  while (pages.some((page) => !page.servedAt()) && performance.now() - begin < patience) await pause(100)
  await pause(10_000)
  for (const page of pages) {
    const served = page.servedAt()
    if (served) day.openings.push(served - begin)
    else day.refused.push('no page after the restart')
    page.leave()
  }
}

/**
 * Plays a quarter of an hour in a tenth of the time. A third of the people have never opened Korvana on this phone, and
 * another third remember their password at the third try.
 */
async function gym({ day, address }: Stage): Promise<void> {
  await comeOver(90, clientsOfEach(15), async ({ team, id }, index) => {
    const page = enter(day, address, id, '10.4.0.1', { isSignedIn: false })
    if (index % 3 === 1) for (const guess of ['contrasena', 'Contraseña1']) await page.signIn(guess)
    await page.signIn()
    const opening = openingOf(openings.client, team, id)
    await page.open(index % 3 ? again(opening) : opening)
    const photos = [await page.upload('bodyPhoto'), await page.upload('bodyPhoto'), await page.upload('bodyPhoto')]
    await page.do('newPhotosForClient', id, ...photos)
    await train(page, team, id)
    await pause(10_000)
    page.leave()
  })
}

async function messageToAll({ day, address }: Stage): Promise<void> {
  const team = trainerOf(large)
  const trainer = enter(day, address, team, '10.5.0.1')
  await trainer.open(again(openingOf(openings.trainer, team)))
  await trainer.read('allConversationsClients', 'assigned')
  const all = Array.from({ length: sizeOf(large) }, (_, index) => ({ _id: clientOf(large, index) }))
  await Promise.all([
    trainer.do('addMessageToMultipleClients', 'Mañana abrimos a las ocho.', 'clients', all),
    comeOver(30, all.slice(0, 100), async ({ _id }, index) => {
      const page = enter(day, address, _id, `10.6.0.${index}`)
      await page.open(again(openingOf(openings.client, team, _id)))
      await page.do('addMessage', '¡Gracias!', team)
      await pause(5000)
      page.leave()
    }),
    comeOver(30, clientsOfEach(3), async (neighbour, index) => {
      const page = enter(day, address, neighbour.id, `10.7.0.${index}`)
      await page.open(again(openingOf(openings.client, neighbour.team, neighbour.id)))
      await train(page, neighbour.team, neighbour.id)
      page.leave()
    }),
  ])
  trainer.leave()
}

const scenes: Record<string, [title: string, play: (stage: Stage) => Promise<void>]> = {
  monday: ['410 people of ten studios on a Monday morning', monday],
  restart: ['600 open pages after a restart', restart],
  gym: ['150 people in a gym, behind one address', gym],
  message: ['a message to 2000 clients, of whom 100 come, beside 30 neighbours', messageToAll],
}

const reach = (values: number[], share: number) =>
  values.toSorted((one, other) => one - other)[Math.floor((values.length - 1) * share)] ?? 0

async function play(name: string, factor: number): Promise<Day> {
  const [title, scene] = scenes[name]!
  const day = new Day()
  let server = await startSmallest(factor)
  const [{ address }, begin] = [server, performance.now()]
  let worked = -server.worked()
  await scene({
    day,
    address,
    async restart() {
      worked += server.worked()
      await server.end()
      server = await startSmallest(factor, new URL(address).port)
    },
  })
  worked += server.worked()
  const waits = (values: number[]) => [0.5, 0.99, 1].map((share) => Math.round(reach(values, share))).join(' / ')
  console.log([
    `${title}${factor > 1 ? ', without limits' : ''}: ${day.refused.length} refused`, `${day.cutOff} cut off`,
    `${day.sentAway} sent away`, `pages open after ${waits(day.openings)} ms`, `answers after ${waits(day.answers)} ms`,
    `core busy ${Math.round((100 * worked) / (performance.now() - begin))} %`, `${Math.round(server.megabytes())} MB`,
  ].join(', '))
  for (const reason of new Set(day.refused)) console.log(`  ${reason}`)
  await server.end()
  return day
}

// Exits on these signals, which also ends a running server.
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(1))
await enrol()
const recorder = await startSmallest(1)
const openings = {
  client: await recordOpening(recorder.address, loginOf(clientOf(0, 0)), '/dashboard-cliente'),
  trainer: await recordOpening(recorder.address, loginOf(trainerOf(0)), '/home-profesional'),
}
const photo = await takePhoto(recorder.address)
await recorder.end()

const faults: string[] = []
for (const name of Object.keys(scenes).filter((each) => (process.env.SCENE ?? each) === each)) {
  const day = await play(name, 1)
  if (day.refused.length + day.cutOff + day.sentAway) faults.push(`${name}: somebody was refused, cut off or sent away`)
  const waits = ({ openings, answers }: Day) => [openings, answers].map((values) => reach(values, 0.99))
  if (Math.max(...waits(day)) < 1000) continue
  const free = waits(await play(name, 1000))
  const isHeldUp = waits(day).some((wait, index) => wait > 1000 + 2 * free[index]!)
  if (isHeldUp) faults.push(`${name}: somebody waited for a guard`)
}
rmSync(folder, { recursive: true, force: true })
if (faults.length) throw new Error(faults.join('\n'))
