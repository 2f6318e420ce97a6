import type { WebSocket } from 'ws'

/** A gym, a school or a mobile carrier's town stands behind one address. */
const mostOfAddress = 1000

/** What pages have not read yet stays in memory. Beyond this sum, those that have fallen behind come back anew. */
const mostUnsentBytes = 256 * 1024 * 1024
const behind = 256 * 1024

/** The pages that are connected to this process, by their address. */
export class Crowd {
  private readonly pages = new Map<string, Set<WebSocket>>()

  /** `factor` raises the limit for an address. */
  constructor(private readonly factor: number) {}

  hasRoomFor(address: string): boolean {
    return (this.pages.get(address)?.size ?? 0) < mostOfAddress * this.factor
  }

  add(page: WebSocket, address: string): void {
    const neighbours = this.pages.get(address) ?? new Set()
    this.pages.set(address, neighbours.add(page))
    page.on('close', () => {
      neighbours.delete(page)
      if (!neighbours.size) this.pages.delete(address)
    })
  }

  hasMemoryFor(page: WebSocket): boolean {
    if (page.bufferedAmount < behind) return true
    let unsent = 0
    for (const neighbours of this.pages.values()) for (const { bufferedAmount } of neighbours) unsent += bufferedAmount
    return unsent < mostUnsentBytes
  }
}
