import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import type { Client } from '@/collections/clients'
import { indexes, jobs } from '@/server/declarations'
import type { ServerDocuments } from '@/server/platform/database/documents/types'
import type { Services } from '@/server/platform/services'
import { mailsTo } from '../../mails'
import { startMailServer } from '../../mailServer'
import { randomOf } from '../../random'
import { startTestServer } from '../support'
import { clientsOf, type Deed, type Person, type Read, type Stored, type StormArea, type Subscription } from './act'
import { type Device, startDevice } from './device'
import { CallLog, describeEntry, markOf } from './diary'
import { differences } from './differences'
import { hire } from './people'
import { startServers } from './servers'

/**
 * Trainers and clients do what people do (`acts/`), each on two devices, while connections, pages, servers and the
 * database fail all the time. In the end, each confirmed change is there once, for those who may see it, no refused
 * change is there, and nothing is pending.
 *
 * `STORM_SECONDS=600 TEST_SEED=7 npx vitest run storm` runs a long storm, with other actions.
 */
const seconds = Number(process.env.STORM_SECONDS ?? 8)

const areas = Object.values(import.meta.glob<StormArea>('./acts/*.ts', { eager: true, import: 'area' }))
/** A short storm has no time for all areas, so the seed chooses some. */
const luckOfAreas = randomOf('areas')
const drawn = areas.map((area) => ({ area, lot: luckOfAreas() })).toSorted((one, other) => one.lot - other.lot)
const acts = drawn.slice(0, seconds < 30 ? 5 : areas.length).flatMap(({ area }) => Object.entries(area.acts))
const collections = Object.keys(indexes) as (keyof ServerDocuments)[]

/** Faults that hit a device while its owner goes on working. */
const troubles: ((device: Device, press: () => void) => Promise<void>)[] = [
  async () => {},
  async ({ line }, press) => {
    line.cut()
    press()
    press()
    await pause(300)
    line.mend()
  },
  async ({ line }, press) => {
    line.blackhole()
    press()
    await pause(500)
    line.mend()
  },
  async (device, press) => {
    device.line.cut()
    press()
    await device.reopen()
    device.line.mend()
  },
  async (device, press) => {
    device.line.cut()
    press()
    const reopened = device.reopen(1000)
    device.line.mend()
    await reopened
  },
]

/** Refusals that are right because the owner has assigned the client to another trainer. */
const lostMeanwhile = /No tienes (acceso|permiso)|No puedes escribir|No encontramos la imagen/

const reading = ({ cache }: ReturnType<Device['page']>): Read => (name) => cache.collection(name).find()

function screensOf(me: Person, people: readonly Person[]): Subscription[] {
  const common: Subscription[] = me.part === 'client'
    ? [['account', []], ['clientProfile', [me.accountId]]]
    : [
        ['account', []], ['professionalProfile', [me.accountId]],
        ...clientsOf(me, people).map(({ id }) => ['clientProfileByID', [id]] as Subscription),
      ]
  return [...common, ...areas.flatMap((area) => area.screens?.(me, people) ?? [])]
}

function isReached({ part, id }: Person, { _id, subscriptionData }: Client): boolean {
  if (part === 'client') return id === _id
  return id === subscriptionData.professionalId || !!subscriptionData.collaboratorId?.includes(id)
}

/** Finishes the work of ended servers, as jobs do some minutes later. Returns the mails that are still waiting. */
async function finishWork(services: Services): Promise<unknown[]> {
  // Makes all mails due, whichever server's clock they were dated by.
  const longAgo = new Date(0).toISOString()
  await services.db.mails.updateAll({}, (mail) => void (mail.dueAt = longAgo))
  for (const job of Object.values(jobs)) if (job.at === '* * * * *') await job.run(services, new Date(), new Date())
  await services.background.finish()
  return services.db.mails.find({})
}

it('While connections, servers and the database fail, nothing is lost, doubled or left pending', async () => {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'korvana-storm-'))
  onTestFinished(() => rmSync(DATA_DIR, { recursive: true, force: true }))
  const mailServer = await startMailServer(DATA_DIR)
  onTestFinished(mailServer.close)
  const environment = {
    DATA_DIR, DATABASE_URL: process.env.TEST_DATABASE_URL ?? '', MAIL_URL: mailServer.url, SECRET_KEY: '0'.repeat(64),
  }
  for (const area of areas) Object.assign(environment, area.environment)
  const calm = () => startTestServer({ throwaway: false }, environment)
  const before = await calm()
  const people = await hire(before)
  for (const area of areas) await area.begin?.(before.services.db, people)
  await before.close()

  const diary = new CallLog()
  /** Background work, such as an upload, which some actions wait for. */
  const beginnings: Promise<unknown>[] = []
  const servers = await startServers({ ...environment, PORT: '0', LIMIT_FACTOR: '1000' })
  onTestFinished(servers.end)
  const open = async (person: typeof people[number], login = person.logins[0]!, port = servers.port) => {
    const device = await startDevice(port, login, screensOf(person, people))
    onTestFinished(device.close)
    return device
  }

  /** Returns `press`, which does something that the page allows at the moment, and its random numbers as `luck`. */
  function pressing(me: Person, device: Device, name: string) {
    const luck = randomOf(name)
    const oneOf = <T>(choice: readonly T[]): T | undefined => choice[Math.floor(luck() * choice.length)]
    const own = acts.filter(([, { by }]) => by.includes(me.part))
    const trainers = people.filter(({ part }) => part !== 'client')
    let count = 0
    return { luck, press() {
      // With more pending calls than this, a person would wait, too.
      if (device.waiting.size > 30) return
      const page = device.page()
      const [act, { does, refusals }] = oneOf(own)!
      const mark = markOf(name, ++count)
      const client = oneOf(clientsOf(me, people))!
      const trainer = me.part === 'client' ? oneOf(trainers)! : me
      const told = [...refusals ? [refusals] : [], ...me.part === 'owner' ? [] : [lostMeanwhile]]
      const ask = (step: string, pressed: Deed) => {
        const answer = device.page().press(mark + step, pressed)
        diary.note({ who: name, act, mark: mark + step, at: new Date(), deed: pressed, refusals: told }, answer)
        return answer.catch(() => undefined)
      }
      const meanwhile = (work: Promise<unknown>) => void beginnings.push(work)
      const choice = {
        me, device, cache: page.cache, read: reading(page), mark, luck, oneOf, client, trainer, people, ask, meanwhile,
      }
      meanwhile(Promise.resolve(does(choice)).then((pressed) => void (pressed && ask('', pressed))))
    } }
  }

  const end = Date.now() + 1000 * seconds
  const devices = await Promise.all(people.flatMap((person) => person.logins.map(async (login, place) => {
    const device = await open(person, login)
    return { person, device, isPhone: place === 0, ...pressing(person, device, `${person.name}${place}`) }
  })))
  const storms = devices.map(async ({ device, isPhone, luck, press }) => {
    while (Date.now() < end) {
      for (let presses = 3 * luck(); presses > 0; presses--) press()
      await pause(300 * luck())
      // The other device is at home, where its page stays open.
      if (isPhone) await troubles[Math.floor(luck() * troubles.length)]!(device, press)
    }
  })
  storms.push(servers.failLines(end))
  const luckOfServers = randomOf('servers')
  // Servers and pages start slowly on a busy machine. A server may live three times as long as the last start took.
  for (let life = 2000; Date.now() < end; life = 3 * await servers.kill()) await pause(life * luckOfServers())
  await Promise.all(storms)
  await Promise.all(beginnings)

  // The database still fails at times, and pages retry for two minutes.
  const unanswered = () => diary.entries.filter(({ outcome }) => !outcome).map(describeEntry)
  await expect.poll(unanswered, { timeout: 150_000 }).toEqual([])
  expect(diary.refused()).toEqual([])
  await Promise.all(devices.map(async ({ person, device }) => {
    const anew = await open(person)
    await anew.page().ready
    const apart = () => differences(collections, reading(device.page()), reading(anew.page()))
    await expect.poll(apart, { message: `${person.name}'s open page beside a new one` }).toEqual([])
    for (const each of [device, anew]) each.close()
  }))
  await servers.end()

  const after = await calm()
  onTestFinished(after.close)
  const { db } = after.services
  // The mail server accepts some mails only at the second try.
  await expect.poll(() => finishWork(after.services)).toEqual([])
  const everythingIn = (collection: { find(which: object): Promise<object[]> }) => collection.find({})
  const all = Object.fromEntries(
    await Promise.all(collections.map(async (name) => [name, await everythingIn(db[name])])),
  ) as unknown as Stored
  expect([all.deliveries, all.mails]).toEqual([[], []])
  const letters = [...all.clients, ...all.professionals].flatMap(({ personalData }) =>
    mailsTo(personalData.email, DATA_DIR).map(({ id }) => id))
  expect([...servers.keptLetters].filter((id) => !letters.some((letter) => letter.includes(id)))).toEqual([])
  const stored: Read = (name) => all[name] as never
  const places = diary.places()
  expect(places.flatMap((place) => diary.missing(place, stored))).toEqual([])
  for (const person of people) {
    const device = await open(person, person.logins[0], () => Number(new URL(after.address).port))
    await device.page().ready
    const reaches = (id: string) => all.clients.some((client) => client._id === id && isReached(person, client))
    const shown = reading(device.page())
    expect(places.flatMap((place) => diary.shownWrongly(place, stored, shown, person, reaches))).toEqual([])
  }
  for (const area of areas) await area.end?.(all, people, after, diary.entries)
  // Long, since everything that is waited for has a timeout of its own, and a busy machine needs time for the rest.
}, 1000 * seconds + 400_000)
