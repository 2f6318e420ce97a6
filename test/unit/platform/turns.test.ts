import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { addTime, FairSemaphore, forgetHalf, type Party, Turns } from '@/server/platform/limits/turns'

/** Milliseconds that the thread has worked. */
let clock = 0
beforeEach(() => void vi.spyOn(performance, 'now').mockImplementation(() => clock))
afterEach(() => {
  for (let count = 0; count < 50; count++) forgetHalf()
  vi.restoreAllMocks()
})

const party = (name: string, address: string): Party => ({ name, address })
const many = (count: number, addressOf: (place: number) => string) =>
  Array.from({ length: count }, (_, place) => party(`greedy${place}`, addressOf(place)))

/** Uses the thread for `time` milliseconds. */
function work(who: Party, time: number): void {
  clock += time
  addTime(who, time)
}

const ask = (turns: Turns, who: Party, time: number, done: () => void) => turns.join(who, () => {
  work(who, time)
  done()
})

/** Lets each of `greedy` run `atOnce` queries at a time, without end. */
function askOn(turns: Turns, greedy: Party[], time: number, atOnce = 1): void {
  const again = (who: Party) => ask(turns, who, time, () => again(who))
  for (const who of greedy) for (let count = 0; count < atOnce; count++) again(who)
}

function goOnFor(turns: Turns, milliseconds: number): void {
  const end = clock + milliseconds
  for (let time = clock; time < end; time = clock) turns.next()!()
}

/** Returns the milliseconds until a page is open. It takes 30 if nobody else runs queries. */
function open(turns: Turns, who: Party): number {
  const begin = clock
  for (let step = 0; step < 3; step++) {
    const done: number[] = []
    for (let count = 0; count < 10; count++) ask(turns, who, 1, () => done.push(count))
    while (done.length < 10) turns.next()!()
  }
  return clock - begin
}

it.each<[string, Party[]]>([
  ['one account that asks from 20 addresses', Array.from({ length: 20 }, (_, place) => party('greedy', `at ${place}`))],
  ['a visitor', [party('elsewhere', 'elsewhere')]],
  ['40 accounts elsewhere', many(40, () => 'elsewhere')],
  ['40 accounts at the same address', many(40, () => 'home')],
  ['250 accounts at as many addresses', many(250, (place) => `at ${place}`)],
])('A page opens at once beside %s', (_, greedy) => {
  for (const time of [1, 20, 100]) {
    const turns = new Turns()
    askOn(turns, greedy, time, 50)
    goOnFor(turns, 60_000)
    expect(open(turns, party(`honest ${time}`, 'home'))).toBeLessThan(60 + time)
  }
})

it('A page opens soon beside 40 accounts that have just begun to run slow queries', () => {
  const turns = new Turns()
  askOn(turns, many(40, () => 'home'), 20, 50)
  expect(open(turns, party('honest', 'home'))).toBeLessThan(4000)
})

it('People who slow down an account at one address do not delay it at another', () => {
  const turns = new Turns()
  askOn(turns, many(50, () => 'café'), 200)
  goOnFor(turns, 60_000)
  ask(turns, party('Laura', 'café'), 1, () => {})
  expect(open(turns, party('Laura', 'home'))).toBeLessThan(300)
})

it.each([1, 2])('An account that has used much time still gets its turn among hundreds (%i at once)', (places) => {
  const turns = new Turns(places)
  ask(turns, party('early', 'bakery'), 0, () => {})
  turns.next()!()
  expect(turns.next()).toBeUndefined()
  clock += 3_600_000
  askOn(turns, many(300, (place) => `at ${place}`), 0.1)
  const [busy, greediest] = [party('busy', 'gym'), party('greediest', 'cellar')]
  addTime(busy, 100)
  addTime(greediest, 10_000)
  askOn(turns, [greediest], 1)
  let isServed = false
  ask(turns, busy, 0, () => (isServed = true))
  for (let turn = 0; turn < 450; turn++) turns.next()!()
  expect(isServed).toBe(true)
})

it.each([1, 2])('An account that has used much time gets only a part of it from then on (%i at once)', (places) => {
  const turns = new Turns(places)
  const used: Record<string, number> = {}
  const served: (() => void)[] = []
  const askAgain = (who: Party, time: number) => turns.join(who, () => void served.push(() => {
    work(who, time)
    used[who.name] = (used[who.name] ?? 0) + time
    askAgain(who, time)
  }))
  addTime(party('greedy', 'cellar'), 10_000)
  for (let place = 0; place < 10; place++) askAgain(party('greedy', 'cellar'), 100)
  for (let place = 0; place < 10; place++) askAgain(party(`honest${place}`, `home ${place}`), 1)
  for (let place = 0; place < places; place++) turns.next()!()
  const begin = clock
  for (let turn = 0; turn < 5000; turn++) {
    served.shift()!()
    turns.next()!()
  }
  expect(used.greedy! / (clock - begin)).toBeLessThan(0.4)
})

it('People with short queries are served in the order in which they ask', () => {
  const turns = new Turns()
  const names = Array.from({ length: 500 }, (_, place) => `person${place}`)
  const order: string[] = []
  for (const name of names) ask(turns, party(name, `home of ${name}`), 0.1, () => order.push(name))
  for (let next = turns.next(); next; next = turns.next()) next()
  expect(order).toEqual(names)
})

it('Parallel work also begins in turns, so that a new account does not wait for a busy one', async () => {
  const packers = new FairSemaphore(2)
  const order: string[] = []
  const pack = (name: string) => packers.run({ name, address: name }, async () => void order.push(name))
  addTime({ name: 'busy', address: 'busy' }, 10_000)
  await Promise.all([...Array<string>(20).fill('busy'), 'quick'].map(pack))
  expect(order.indexOf('quick')).toBeLessThan(5)
})
