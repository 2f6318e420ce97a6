import type { Socket } from 'node:net'
import type { WebSocket } from 'ws'
import { Semaphore } from '../semaphore'

/** A gym, a school or a mobile carrier's town stands behind one address. */
const mostOfAddress = 1000
/** More subscriptions that open would stand in the database's queue before those of all other addresses. */
const mostOpeningAtOnce = 20

/** What pages have not read yet stays in memory. Beyond this sum, those that have fallen behind come back anew. */
const mostUnsentBytes = 256 * 1024 * 1024
const behind = 256 * 1024

/** What pages send is in memory from the first byte until it has been dealt with. */
const mostIncomingBytes = 256 * 1024 * 1024

/** The pages that are connected to this process, by their address. */
export class Crowd {
  private readonly pages = new Map<string, Set<WebSocket>>()
  private readonly opening = new Map<string, Semaphore>()
  private readonly incoming = new Map<WebSocket, number>()
  private incomingBytes = 0

  /** `factor` raises the limit for an address. */
  constructor(private readonly factor: number) {}

  hasRoomFor(address: string): boolean {
    return (this.pages.get(address)?.size ?? 0) < mostOfAddress * this.factor
  }

  add(page: WebSocket, address: string, line: Socket): void {
    const neighbours = this.pages.get(address) ?? new Set()
    this.pages.set(address, neighbours.add(page))
    page.on('close', () => {
      neighbours.delete(page)
      if (neighbours.size) return
      this.pages.delete(address)
      this.opening.delete(address)
    })

    /** Of a message that is not whole yet. */
    let arrived = 0
    const forget = () => {
      this.hold(page, -arrived)
      arrived = 0
    }
    page.on('message', forget).on('close', forget)
    line.prependListener('data', ({ length }: Buffer) => {
      arrived += length
      this.hold(page, length)
    })
  }

  /** Lets the subscriptions of an address open. To be asked for by a page that has just been added. */
  openingAt(address: string): Semaphore {
    const opening = this.opening.get(address) ?? new Semaphore(mostOpeningAtOnce)
    this.opening.set(address, opening)
    return opening
  }

  /** Counts what a page has sent, and takes it back. Where all is too much, who sends most has to come back anew. */
  hold(page: WebSocket, bytes: number): void {
    const held = (this.incoming.get(page) ?? 0) + bytes
    if (held) this.incoming.set(page, held)
    else this.incoming.delete(page)
    this.incomingBytes += bytes
    if (bytes > 0 && this.incomingBytes > mostIncomingBytes) this.endHeaviest()
  }

  /** Of the address that has sent most: many small ones weigh as much as a large one. */
  private endHeaviest(): void {
    let [total, most] = [0, 0]
    let heaviest: WebSocket | undefined
    for (const neighbours of this.pages.values()) {
      let [sum, largest] = [0, 0]
      let page: WebSocket | undefined
      for (const each of neighbours) {
        const held = each.readyState === each.OPEN ? this.incoming.get(each) ?? 0 : 0
        sum += held
        if (held > largest) [page, largest] = [each, held]
      }
      total += sum
      if (sum > most) [heaviest, most] = [page, sum]
    }
    // What lines that have ended leave behind goes by itself.
    if (total > mostIncomingBytes) heaviest?.terminate()
  }

  hasMemoryFor(page: WebSocket): boolean {
    if (page.bufferedAmount < behind) return true
    let unsent = 0
    for (const neighbours of this.pages.values()) for (const { bufferedAmount } of neighbours) unsent += bufferedAmount
    return unsent < mostUnsentBytes
  }
}
