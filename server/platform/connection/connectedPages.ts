import type { Socket } from 'node:net'
import { getHeapStatistics } from 'node:v8'
import type { WebSocket } from 'ws'
import { ofPerson } from '../limits/concurrency'
import { queueKeyOf } from '../limits/turns'
import { Requester } from '../limits/work'
import { KeyedSemaphore } from '../semaphore'

/** Pages that one address may have: a gym, a school or a mobile carrier's whole town may share it. */
const mostOfAddress = 1000

/** Bytes of a WebSocket message's header, at most. */
const longestHeading = 14

/** Bytes of memory that all pages together may use. */
const mostBytes = {
  /** Messages from pages, from the first byte until they have been processed. */
  sent: 256 * 1024 * 1024,
  /** Subscriptions, and all that is being sent, which is in memory several times while it is written. */
  followed: getHeapStatistics().heap_size_limit / 3,
}
type Load = keyof typeof mostBytes

/** Bytes that a page usually needs for its subscriptions. */
const usual = 160 * 1024
/** The share of `followed` above which no new page is admitted, since the connected ones will open more. */
const full = 0.85
/** The share of the total at which somebody loses a page to a new one: several times what the busiest trainer has. */
const large = 0.025

/** The memory that a page uses, and its requester. */
interface Held extends Record<Load, number> {
  requester: Requester
}

/** The pages that are connected to this process. */
export class ConnectedPages {
  private readonly pages = new Set<WebSocket>()
  /** The pages of each address, in the order in which they connected. */
  private readonly neighbours = new Map<string, Set<WebSocket>>()
  private readonly held = new WeakMap<WebSocket, Held>()
  private readonly reading = new KeyedSemaphore(ofPerson.listsRead)
  private readonly total = { sent: 0, followed: 0 }

  /** `factor` multiplies the pages that an address may have. */
  constructor(private readonly factor: number) {}

  /** True if another page may connect. If necessary, closes a page of somebody who uses a large share. */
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

    // Until its first message, a page is counted with the usual amount: hundreds may connect before one subscribes.
    this.hold(page, 'followed', usual)
    let expected = usual
    const settle = () => {
      this.hold(page, 'followed', -expected)
      expected = 0
    }
    page.once('message', settle).once('close', settle)

    /** Bytes that have arrived, but were not read yet. */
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

  /** Limits how many lists of one person are read at the same time, on all their pages together. */
  limitReading(requester: Requester, read: () => Promise<void>): Promise<void> {
    return this.reading.run(queueKeyOf(requester), read)
  }

  /**
   * Counts the memory that a page uses. Negative `bytes` release it. If the total is too large, closes the largest page
   * of the person who uses most.
   */
  hold(page: WebSocket, load: Load, bytes: number): void {
    this.held.get(page)![load] += bytes
    this.total[load] += bytes
    if (bytes <= 0 || this.total[load] <= mostBytes[load]) return
    const { total, heaviest } = this.greediest(this.pages, (held) => held[load])
    // Closed connections are not in `total`, since their memory is released by itself.
    if (total > mostBytes[load]) heaviest?.terminate()
  }

  /** Makes room by closing a page. Not if everybody uses little: they would reconnect at once, and displace others. */
  private makeRoom(pages: Iterable<WebSocket>, weigh: (held: Held) => number, room: number): boolean {
    const { total, most, heaviest } = this.greediest(pages, weigh)
    if (total < room) return true
    if (most < total * large) return false
    heaviest?.terminate()
    return true
  }

  /** Finds who uses most on all their pages together, and their largest page, or the oldest of equal ones. */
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
