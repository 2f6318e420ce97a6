import { expect, it, vi } from 'vitest'
import { FairSemaphore, type Party, standing, Turns, use } from '@/server/platform/limits/turns'
import { Payer } from '@/server/platform/limits/work'

let clock = 0
vi.spyOn(performance, 'now').mockImplementation(() => clock)

/** Has the thread for so many milliseconds. */
function work(party: Party, time: number): void {
  clock += time
  use(party, time)
}

type Asked = [name: string, address: string, count: number, time: number]

/** In which order they are served, where each piece of work takes so many milliseconds. */
function served(asked: Asked[]): string[] {
  const turns = new Turns()
  const order: string[] = []
  for (const [name, address, count, time] of asked) {
    for (let place = 0; place < count; place++) {
      turns.join({ name, address }, () => {
        order.push(name)
        work({ name, address }, time)
      })
    }
  }
  for (let next = turns.next(); next; next = turns.next()) next()
  return order
}

const people = (count: number, name: string, work: (place: number) => Asked[1 | 2 | 3][]) =>
  Array.from({ length: count }, (_, place) => [`${name}${place}`, ...work(place)] as Asked)

it.each<[string, Asked[]]>([
  ['all that somebody else has asked before', [['greedy', 'there', 500, 1]]],
  ['the slow questions of ten accounts elsewhere', people(10, 'many', () => ['elsewhere', 50, 200])],
  ['the slow questions of ten neighbours', people(10, 'neighbour', () => ['here', 50, 200])],
])('Nobody waits for %s', (what, greedy) => {
  const order = served([...greedy, [what, 'here', 5, 1]])
  expect(order).toHaveLength(505)
  expect(order.lastIndexOf(what)).toBeLessThan(20)
})

it('Nobody waits for people at hundreds of addresses who have asked slow questions before', () => {
  const greedy = people(300, 'far', (place) => [`far away ${place}`, 30, 20])
  served(greedy)
  expect(served([...greedy, ['honest', 'home', 5, 1]]).lastIndexOf('honest')).toBeLessThan(20)
})

it('At home nobody waits for those who hold up his phone elsewhere', () => {
  const greedy = [
    ...people(50, 'neighbour', () => ['café', 50, 200]),
    ...people(50, 'far', (place) => [`far away ${place}`, 10, 20]),
  ]
  served(greedy)
  expect(served([...greedy, ['Laura', 'café', 1, 1], ['Laura', 'home', 1, 1]]).indexOf('Laura')).toBeLessThan(20)
})

it.each([1, 2])('Whoever has used much has his turn also among hundreds who ask for little without end, after a quiet \
hour too, where %i are served at once', (places) => {
  const turns = new Turns(places)
  turns.join({ name: 'early', address: 'bakery' }, () => {})
  turns.next()!()
  expect(turns.next()).toBeUndefined()
  clock += 3_600_000
  const ask = (party: Party, time: number) => turns.join(party, () => {
    work(party, time)
    ask(party, time)
  })
  for (let place = 0; place < 300; place++) ask({ name: `little${place}`, address: `of little ${place}` }, 0.1)
  const [busy, greediest] = [{ name: 'busy', address: 'gym' }, { name: 'greediest', address: 'cellar' }]
  use(busy, 100)
  use(greediest, 10_000)
  ask(greediest, 1)
  let isServed = false
  turns.join(busy, () => (isServed = true))
  for (let turn = 0; turn < 450; turn++) turns.next()!()
  expect(isServed).toBe(true)
})

it('Those who ask for little are served in the order of asking', () => {
  const asked = people(500, 'person', (place) => [`home ${place}`, 1, 0.1])
  expect(served(asked)).toEqual(asked.map(([name]) => name))
})

it.each([1, 2])('Whoever has used much gets no more than a part of the time, where %i are served at once', (places) => {
  const turns = new Turns(places)
  const used: Record<string, number> = {}
  const served: (() => void)[] = []
  const ask = (party: Party, time: number) => turns.join(party, () => void served.push(() => {
    work(party, time)
    used[party.name] = (used[party.name] ?? 0) + time
    ask(party, time)
  }))
  use({ name: 'greedy', address: 'cellar' }, 10_000)
  for (let place = 0; place < 10; place++) ask({ name: 'greedy', address: 'cellar' }, 100)
  for (let place = 0; place < 10; place++) ask({ name: `honest${place}`, address: `home ${place}` }, 1)
  for (let place = 0; place < places; place++) turns.next()!()
  const begin = clock
  for (let turn = 0; turn < 5000; turn++) {
    served.shift()!()
    turns.next()!()
  }
  expect(used.greedy! / (clock - begin)).toBeLessThan(0.4)
})

it('Of many who ask for very little each, their address is remembered', () => {
  for (let place = 0; place < 20_000; place++) {
    clock += 0.5
    new Payer('2001:db8:0').pay(0.5)
  }
  expect(standing(new Payer('2001:db8:0'))).toBeGreaterThan(1)
})

it('What runs beside others begins in turns too', async () => {
  const packers = new FairSemaphore(2)
  const order: string[] = []
  const pack = (name: string) => packers.run({ name, address: name }, async () => void order.push(name))
  use({ name: 'busy', address: 'busy' }, 10_000)
  await Promise.all([...Array<string>(20).fill('busy'), 'quick'].map(pack))
  expect(order.indexOf('quick')).toBeLessThan(5)
})
