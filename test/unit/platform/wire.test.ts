import { EventEmitter } from 'node:events'
import { setImmediate as tick } from 'node:timers/promises'
import { expect, it } from 'vitest'
import type { WebSocket } from 'ws'
import { readInTurn } from '@/server/platform/connection/wire'
import { Requester } from '@/server/platform/limits/work'

class Connection extends EventEmitter {
  isPaused = false
  pause = () => void (this.isPaused = true)
  resume = () => void (this.isPaused = false)

  constructor(address: string) {
    super()
    readInTurn(this as unknown as WebSocket, new Requester(address))
  }
}

it('Many connections that send much are read a few at a time, and those that send little come first', async () => {
  const greedy = Array.from({ length: 100 }, () => new Connection('203.0.113.1'))
  const honest = new Connection('203.0.113.2')
  const arrive = (on: Connection[], bytes: number) => on.forEach((each) => each.emit('message', { length: bytes }))
  const waiting = () => greedy.filter(({ isPaused }) => isPaused).length
  arrive(greedy, 8_000_000)
  while (waiting()) await tick()
  arrive(greedy, 8_000_000)
  arrive([honest], 100)
  await tick()
  expect([waiting() >= 90, honest.isPaused]).toEqual([true, false])
  while (waiting()) await tick()
})
