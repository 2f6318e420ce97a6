import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import type { Server } from '@/server/server'
import { memberPassword, startTestServer, testMember } from '../support'
import { type Device, startDevice } from './device'
import { dice } from './dice'
import { startServers } from './servers'

/**
 * Trainers write to a client, and put meetings into their agenda and take them out again, while their lines and pages,
 * the servers and the database fail all the time. In the end all is as each of them has seen it, and nobody was told of
 * a failure.
 *
 * `STORM_SECONDS=600 STORM_SEED=7 npx vitest run storm` makes a long one, of other presses.
 */
const seconds = Number(process.env.STORM_SECONDS ?? 8)
const seed = Number(process.env.STORM_SEED ?? 1)

const days = ['05', '12', '19', '26'].map((day) => `2027-03-${day}T09:00:00.000Z`)
const month = ['2027-03-01T00:00:00.000Z', '2027-04-01T00:00:00.000Z']

const nameOf = ({ title, date }: { title: string; date: string }) => `${title} ${date}`

/** What somebody has done, as far as he can tell. */
class Diary {
  readonly messages: string[] = []
  readonly meetings = new Set<string>()
  private count = 0

  constructor(
    private readonly clientId: string,
    private readonly device: Device,
    private readonly random: () => number,
  ) {}

  press(): void {
    // Whoever sees so much of it unsent waits.
    if (this.device.waiting.size > 30) return
    const page = this.device.page()
    const title = `${++this.count}`
    const shown = page.cache.collection('calEventsProf').find((event) => this.meetings.has(nameOf(event)))
    const luck = this.random()
    if (luck < 0.3) {
      this.messages.push(title)
      page.press('addMessage', title, this.clientId, 'clients')
    } else if (luck < 0.42 || !this.meetings.size) {
      for (const date of days) this.meetings.add(nameOf({ title, date }))
      const meeting = { title, details: '', date: days[0]!, duration: 60, visibilityPublic: false }
      page.press('createCalEventProf', meeting, days.slice(1))
    } else if (shown.length) {
      const removed = shown[Math.floor(this.random() * shown.length)]!
      this.meetings.delete(nameOf(removed))
      page.press('deleteCalEventProf', removed._id)
    }
  }
}

/** What may happen to a device. Somebody goes on pressing meanwhile. */
const troubles: ((device: Device, press: () => void) => Promise<void>)[] = [
  async () => {},
  async ({ line }, press) => {
    await line.cut()
    press()
    press()
    await pause(300)
    await line.mend()
  },
  async ({ line }, press) => {
    line.swallow()
    press()
    await pause(500)
    await line.mend()
  },
  async (device, press) => {
    await device.line.cut()
    press()
    await device.reopen()
    await device.line.mend()
  },
  async (device, press) => {
    await device.line.cut()
    press()
    const reopened = device.reopen(1000)
    await device.line.mend()
    await reopened
  },
]

/** A trainer with a client of his own, signed in. */
async function hire(server: Server, name: string) {
  const trainer = await testMember(server, 'professional', name)
  const subscriptionData = { professionalId: trainer.id, collaboratorId: [], status: 'activeGuest' }
  const client = await testMember(server, 'client', `Cliente de ${name}`, { subscriptionData })
  const login = await trainer.signIn(trainer.email, memberPassword)
  trainer.close()
  client.close()
  return { id: trainer.id, clientId: client.id, login }
}

it(`Nothing is lost, doubled or out of order in a storm (seed ${seed})`, async () => {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'korvana-storm-'))
  onTestFinished(() => rmSync(DATA_DIR, { recursive: true, force: true }))
  const environment = { DATA_DIR, DATABASE_URL: process.env.TEST_DATABASE_URL ?? '', SECRET_KEY: '0'.repeat(64) }
  const calm = () => startTestServer({ throwaway: false }, environment)
  const before = await calm()
  const trainers = await Promise.all(['Ana', 'Eva', 'Leo', 'Noa'].map((name) => hire(before, name)))
  await before.close()

  const servers = await startServers({ ...environment, PORT: '0', LIMIT_FACTOR: '1000', STORM_SEED: `${seed}` })
  onTestFinished(servers.end)
  const people = await Promise.all(trainers.map(async ({ id, clientId, login }, place) => {
    const device = await startDevice(servers.port, login, [
      ['account', []], ['professionalProfile', [login.accountId]], ['allCalEventsProfByMonth', month],
    ])
    const luck = dice(seed + 1000 * place)
    return { id, device, luck, diary: new Diary(clientId, device, luck) }
  }))

  const end = Date.now() + 1000 * seconds
  const storms = people.map(async ({ device, diary, luck }) => {
    while (Date.now() < end) {
      for (let presses = 3 * luck(); presses > 0; presses--) diary.press()
      await pause(300 * luck())
      await troubles[Math.floor(luck() * troubles.length)]!(device, () => diary.press())
    }
  })
  const luckOfServers = dice(seed)
  // On a busy machine they start slowly, and so do pages with them.
  for (let life = 2000; Date.now() < end; life = 3 * await servers.kill()) await pause(life * luckOfServers())
  await Promise.all(storms)

  for (const { device, diary } of people) {
    await expect.poll(() => [...device.waiting.values()]).toEqual([])
    expect(device.refusals).toEqual([])
    const shown = () => device.page().cache.collection('calEventsProf').find().map(nameOf).sort()
    await expect.poll(shown).toEqual([...diary.meetings].sort())
    await device.close()
  }
  await servers.end()

  const { services: { db }, close } = await calm()
  onTestFinished(close)
  for (const { id, diary } of people) {
    const messages = await db.messages.find({ 'from._id': id })
    const inOrder = messages.toSorted((one, other) => (one.createdAt < other.createdAt ? -1 : 1))
    expect(inOrder.map(({ content }) => content)).toEqual(diary.messages)
    const meetings = await db.calEventsProf.find({ owner: id, removed: false })
    expect(meetings.map(nameOf).sort()).toEqual([...diary.meetings].sort())
  }
}, 1000 * seconds + 180_000)
