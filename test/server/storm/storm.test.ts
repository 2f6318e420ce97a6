import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { DatabaseLost, NoConnection } from '@/server/platform/database/database'
import { memberPassword } from '../support'
import { testTeam } from '../team'
import { type Device, startDevice } from './device'

/**
 * Trainers write to a client, and put meetings into their agenda and take them out again, while their lines, their
 * pages and the database fail all the time. In the end all is as each of them has seen it, and nobody was told of a
 * failure.
 *
 * `STORM_SECONDS=600 STORM_SEED=7 npx vitest run storm` makes a long one, of other presses.
 */
const seconds = Number(process.env.STORM_SECONDS ?? 12)
const seed = Number(process.env.STORM_SEED ?? 1)

const { server, db, newOwner, newClient } = await testTeam()
const { database } = server.services
const days = ['05', '12', '19', '26'].map((day) => `2027-03-${day}T09:00:00.000Z`)
const month = ['2027-03-01T00:00:00.000Z', '2027-04-01T00:00:00.000Z']

/** Numbers from 0 to 1, for one seed always the same. */
function dice(state: number) {
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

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
    const page = this.device.page()
    const title = `${++this.count}`
    const shown = page.cache.collection('calEventsProf').find((event) => this.meetings.has(nameOf(event)))
    const luck = this.random()
    if (luck < 0.3) {
      this.messages.push(title)
      page.press('addMessage', title, this.clientId, 'clients')
    } else if (luck < 0.5 || !shown.length) {
      for (const date of days) this.meetings.add(nameOf({ title, date }))
      const meeting = { title, details: '', date: days[0]!, duration: 60, visibilityPublic: false }
      page.press('createCalEventProf', meeting, days.slice(1))
    } else {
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

/** Nothing is written for a moment, and of what had just been written nobody hears. */
async function failDatabase(): Promise<void> {
  const { write } = database
  const failing = [
    vi.spyOn(database, 'hold').mockRejectedValue(new NoConnection()),
    vi.spyOn(database, 'write').mockImplementation(() => Promise.reject(new DatabaseLost()))
      .mockImplementationOnce((...planned) => write(...planned).then(() => Promise.reject(new DatabaseLost()))),
  ]
  await pause(100)
  failing.forEach((spy) => spy.mockRestore())
}

it(`Nothing is lost, doubled or out of order in a storm (seed ${seed})`, async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const end = Date.now() + 1000 * seconds
  const people = await Promise.all(['Ana', 'Eva', 'Leo', 'Noa'].map(async (name, place) => {
    const trainer = await newOwner(name)
    const trainee = await newClient(`Cliente de ${name}`, [], {}, trainer)
    const login = await trainer.signIn(trainer.email, memberPassword)
    const device = await startDevice(server.address, login, [
      ['account', []], ['professionalProfile', [trainer.accountId]], ['allCalEventsProfByMonth', month],
    ])
    const luck = dice(seed + 1000 * place)
    return { trainer, device, luck, diary: new Diary(trainee.id, device, luck) }
  }))

  const storms = people.map(async ({ device, diary, luck }) => {
    while (Date.now() < end) {
      for (let presses = 3 * luck(); presses > 0; presses--) diary.press()
      await pause(300 * luck())
      await troubles[Math.floor(luck() * troubles.length)]!(device, () => diary.press())
    }
  })
  const luckOfDatabase = dice(seed)
  while (Date.now() < end) {
    await pause(1500 * luckOfDatabase())
    await failDatabase()
  }
  await Promise.all(storms)

  for (const { trainer, device, diary } of people) {
    await expect.poll(() => [...device.waiting.values()], { timeout: 60_000 }).toEqual([])
    expect(device.refusals).toEqual([])
    const messages = await db.messages.find({ 'from._id': trainer.id })
    const inOrder = messages.toSorted((one, other) => (one.createdAt < other.createdAt ? -1 : 1))
    expect(inOrder.map(({ content }) => content)).toEqual(diary.messages)
    const meetings = await db.calEventsProf.find({ owner: trainer.id, removed: false })
    expect(meetings.map(nameOf).sort()).toEqual([...diary.meetings].sort())
    await device.close()
  }
}, 1000 * seconds + 120_000)
