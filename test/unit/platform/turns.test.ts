import { expect, it } from 'vitest'
import { Turns } from '@/server/platform/limits/turns'

/** In which order they are served, where each piece of work takes so many milliseconds. */
function served(asked: [name: string, address: string, count: number, time: number][]): string[] {
  const turns = new Turns()
  const order: string[] = []
  for (const [name, address, count, time] of asked) {
    for (let place = 0; place < count; place++) {
      turns.join({ name, address }, () => {
        order.push(name)
        turns.used({ name, address }, time)
      })
    }
  }
  for (let next = turns.next(); next; next = turns.next()) next()
  return order
}

const tenAt = (address: string) =>
  Array.from({ length: 10 }, (_, place): [string, string, number, number] => [`greedy${place}`, address, 50, 200])

it.each<[string, Parameters<typeof served>[0]]>([
  ['all that somebody else has asked before', [['greedy', 'there', 500, 1]]],
  ['the slow questions of ten accounts elsewhere', tenAt('there')],
  ['the slow questions of ten neighbours', tenAt('here')],
])('Nobody waits for %s', (_, greedy) => {
  const order = served([...greedy, ['honest', 'here', 5, 1]])
  expect(order).toHaveLength(505)
  expect(order.lastIndexOf('honest')).toBeLessThan(20)
})

it('Those who ask for little are served in the order of asking', () => {
  const names = Array.from({ length: 500 }, (_, place) => `person${place}`)
  expect(served(names.map((name) => [name, name, 1, 0.1]))).toEqual(names)
})
