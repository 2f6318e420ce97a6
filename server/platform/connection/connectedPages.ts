import type { Socket } from 'node:net'
import { getHeapStatistics } from 'node:v8'
import type { WebSocket } from 'ws'
import { ofPerson } from '../limits/concurrency'
import { standOf } from '../limits/turns'
import { Requester } from '../limits/work'
import { KeyedSemaphore } from '../semaphore'

/** A gym, a school or a mobile carrier's town stands behind one address. */
const mostOfAddress = 1000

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

/** Bytes that a page follows as a rule. */
const usual = 160 * 1024
/** Of that memory. From here on nobody new comes in: those who are there will open more. */
const full = 0.85
/** Of what is full. Who has so much of it makes room for others: several times what the busiest trainer has. */
const large = 0.025

/** What a page has in memory, and for whom. */
interface Held extends Record<Load, number> {
  requester: Requester
}

/** The pages that are connected to this process. */
export class ConnectedPages {
  private readonly pages = new Set<WebSocket>()
  /** Those of each address, in the order in which they came. */
  private readonly neighbours = new Map<string, Set<WebSocket>>()
  private readonly held = new WeakMap<WebSocket, Held>()
  /** The lists that are being read for each person. */
  private readonly reading = new KeyedSemaphore(ofPerson.listsRead)
  private readonly total = { sent: 0, followed: 0 }

  /** `factor` raises how many pages an address may have. */
  constructor(private readonly factor: number) {}

  /** Whether another page may come in, if need be in the place of one of somebody who has many. */
  hasRoomFor(address: string): boolean {
    const bytes = mostBytes.followed * full
    const [neighbours, most] = [this.neighbours.get(address), mostOfAddress * this.factor]
    const hasPlace = !neighbours || neighbours.size < most || this.makeRoom(neighbours, () => 1, most)
    return hasPlace && (this.total.followed < bytes || this.makeRoom(this.pages, ({ followed }) => followed, bytes))
  }

  add(page: WebSocket, address: string, tcpSocket: Socket): Requester {
    const requester = new Requester(address)
    this.held.set(page, { requester, sent: 0, followed: 0 })
    this.pages.add(page)
    const neighbours = this.neighbours.get(address) ?? new Set()
    this.neighbours.set(address, neighbours.add(page))
    page.on('close', () => {
      this.pages.delete(page)
      neighbours.delete(page)
      if (!neighbours.size) this.neighbours.delete(address)
    })

    // Hundreds come in within a moment, before any of them has said what it follows.
    this.hold(page, 'followed', usual)
    let expected = usual
    const settle = () => {
      this.hold(page, 'followed', -expected)
      expected = 0
    }
    page.once('message', settle).once('close', settle)

    /** Of what has not been read yet. */
    let arrived = 0
    const forget = (bytes: number) => {
      const gone = Math.min(arrived, bytes)
      arrived -= gone
      this.hold(page, 'sent', -gone)
    }
    const read = ({ length }: Buffer) => forget(length + longestHeading)
    page.on('message', read).on('ping', read).on('pong', read).on('close', () => forget(arrived))
    tcpSocket.prependListener('data', ({ length }: Buffer) => {
      arrived += length
      this.hold(page, 'sent', length)
    })
    return requester
  }

  /** Lets the lists of one person be read in turns, on however many pages they are. */
  readInTurn(requester: Requester, read: () => Promise<void>): Promise<void> {
    return this.reading.run(standOf(requester), read)
  }

  /** Counts what a page has in memory, and takes it back. Where all is too much, the heaviest is ended. */
  hold(page: WebSocket, load: Load, bytes: number): void {
    this.held.get(page)![load] += bytes
    this.total[load] += bytes
    if (bytes <= 0 || this.total[load] <= mostBytes[load]) return
    const { total, heaviest } = this.greediest(this.pages, (held) => held[load])
    // What connections that have ended leave behind goes by itself.
    if (total > mostBytes[load]) heaviest?.terminate()
  }

  /** Who has little of it stays: he would come back at once, and push out the next. */
  private makeRoom(pages: Iterable<WebSocket>, weigh: (held: Held) => number, room: number): boolean {
    const { total, most, heaviest } = this.greediest(pages, weigh)
    if (total < room) return true
    if (most < total * large) return false
    heaviest?.terminate()
    return true
  }

  /** Who has most on all his pages together, and the heaviest of them, or the oldest of those that weigh the same. */
  private greediest(pages: Iterable<WebSocket>, weigh: (held: Held) => number) {
    const shares = new Map<string, { sum: number; largest: number; page: WebSocket }>()
    let total = 0
    for (const page of pages) {
      if (page.readyState !== page.OPEN) continue
      const held = this.held.get(page)!
      const weight = weigh(held)
      const share = shares.get(held.requester.name) ?? { sum: 0, largest: 0, page }
      shares.set(held.requester.name, share)
      total += weight
      share.sum += weight
      if (weight > share.largest) Object.assign(share, { largest: weight, page })
    }
    let [most, heaviest]: [number, WebSocket?] = [0]
    for (const { sum, page } of shares.values()) if (sum > most) [most, heaviest] = [sum, page]
    return { total, most, heaviest }
  }
}
