import type { Socket } from 'node:net'
import { getHeapStatistics } from 'node:v8'
import type { WebSocket } from 'ws'
import { placesOf } from '../address'
import { Limits } from '../limits/limits'
import { Payer } from '../limits/work'
import { Semaphore } from '../semaphore'

/** A gym, a school or a mobile carrier's town stands behind one address. */
const mostOfAddress = 1000
/** More lists that are read for one person would stand in the database's queue before those of everybody else. */
const mostReadingAtOnce = 20

/** Of a message on the wire. */
const longestHeading = 14

/** What is in memory for the sake of pages. */
const mostBytes = {
  /** What they send, from the first byte until it has been dealt with. */
  sent: 256 * 1024 * 1024,
  /** What they follow, and all that is on its way to them: that is there several times while it is being written. */
  followed: getHeapStatistics().heap_size_limit / 3,
}
type Load = keyof typeof mostBytes

/** The pages that are connected to this process, by their address. */
export class Crowd {
  private readonly pages = new Map<string, Set<WebSocket>>()
  /** How many there are wherever a limit counts them. */
  private readonly counts = new Map<string, number>()
  /** By who pays for it. */
  private readonly reading = new Map<string, Semaphore>()
  /** What each page has in memory. */
  private readonly loads = new WeakMap<WebSocket, Record<Load, number>>()
  private readonly total = { sent: 0, followed: 0 }
  /** Each process has a thread of its own. */
  private readonly time: Limits

  /** `factor` raises what an address and an account may use. */
  constructor(private readonly factor: number) {
    this.time = new Limits(factor)
  }

  hasRoomFor(address: string): boolean {
    return placesOf(address).every(([place, times]) =>
      (this.counts.get(place) ?? 0) < mostOfAddress * times * this.factor)
  }

  add(page: WebSocket, address: string, line: Socket): void {
    this.loads.set(page, { sent: 0, followed: 0 })
    const neighbours = this.pages.get(address) ?? new Set()
    this.pages.set(address, neighbours.add(page))
    this.count(address, 1)
    page.on('close', () => {
      neighbours.delete(page)
      this.count(address, -1)
      if (!neighbours.size) this.pages.delete(address)
    })

    /** Of what has not been read yet. */
    let arrived = 0
    const forget = (bytes: number) => {
      const gone = Math.min(arrived, bytes)
      arrived -= gone
      this.hold(page, 'sent', -gone)
    }
    const read = ({ length }: Buffer) => forget(length + longestHeading)
    page.on('message', read).on('ping', read).on('pong', read).on('close', () => forget(arrived))
    line.prependListener('data', ({ length }: Buffer) => {
      arrived += length
      this.hold(page, 'sent', length)
    })
  }

  private count(address: string, change: 1 | -1): void {
    for (const [place] of placesOf(address)) {
      const count = (this.counts.get(place) ?? 0) + change
      if (count) this.counts.set(place, count)
      else this.counts.delete(place)
    }
  }

  /** Lets the lists of whoever pays for them be read in turns, on however many pages they are. */
  async readInTurn({ name }: Payer, read: () => Promise<void>): Promise<void> {
    const reading = this.reading.get(name) ?? new Semaphore(mostReadingAtOnce)
    this.reading.set(name, reading)
    await reading.run(read).finally(() => {
      if (reading.isIdle && this.reading.get(name) === reading) this.reading.delete(name)
    })
  }

  payerAt(address: string): Payer {
    return new Payer(this.time, address)
  }

  /** Counts what a page has in memory, and takes it back. Where all is too much, the heaviest has to come back anew. */
  hold(page: WebSocket, load: Load, bytes: number): void {
    this.loads.get(page)![load] += bytes
    this.total[load] += bytes
    if (bytes > 0 && this.total[load] > mostBytes[load]) this.endHeaviest(load)
  }

  close(): void {
    this.time.close()
  }

  /** Of the address that has most: many small ones weigh as much as a large one. */
  private endHeaviest(load: Load): void {
    let [total, most] = [0, 0]
    let heaviest: WebSocket | undefined
    for (const neighbours of this.pages.values()) {
      let [sum, largest] = [0, 0]
      let page: WebSocket | undefined
      for (const each of neighbours) {
        const held = each.readyState === each.OPEN ? this.loads.get(each)![load] : 0
        sum += held
        if (held > largest) [page, largest] = [each, held]
      }
      total += sum
      if (sum > most) [heaviest, most] = [page, sum]
    }
    // What lines that have ended leave behind goes by itself.
    if (total > mostBytes[load]) heaviest?.terminate()
  }
}
