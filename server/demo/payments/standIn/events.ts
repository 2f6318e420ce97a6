import { createHmac } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type Stripe from 'stripe'
import { newId, seconds } from './books'

export interface Event {
  id: string
  object: 'event'
  type: Stripe.Event.Type
  account: string
  livemode: boolean
  data: { object: object }
}

/** Tells the platform what has happened, one event after the other, signed as the service signs. */
export class Events {
  /** The platform's route. Without it events wait. */
  private route?: string
  private readonly waiting: Event[] = []
  private sending: Promise<unknown> = Promise.resolve()
  /** All there have been, the oldest first. */
  readonly all: Event[] = []
  /** By it they come late, at once, in another order and twice. */
  luck?: () => number

  constructor(private readonly secret: string) {}

  add(account: string, type: Event['type'], about: object): void {
    const event: Event = {
      id: newId('evt'), object: 'event', type, account, livemode: false, data: { object: structuredClone(about) },
    }
    this.all.push(event)
    this.waiting.push(event)
    void this.sendTo(this.route)
  }

  /** Sends those that wait, and all later ones; without a route, holds them back. Settles when none is on its way. */
  async sendTo(route?: string): Promise<void> {
    this.route = route
    const { luck, waiting } = this
    for (const event of route ? waiting.splice(0) : []) {
      const send = () => this.insist(route ?? '', event)
      const isTwice = luck && luck() < 0.2
      this.sending = luck
        ? Promise.all([this.sending, ...isTwice ? [send()] : [], pause(luck() * 30).then(send)])
        : this.sending.then(send)
    }
    const { sending } = this
    await sending
    if (sending !== this.sending) await this.sendTo(this.route)
  }

  /** Those that wait never come. */
  lose(): void {
    this.waiting.length = 0
  }

  /** Tells it again unless it is answered with a success, but not for days. */
  private async insist(route: string, event: Event): Promise<void> {
    for (let tries = 0; tries < 20; tries++) {
      const status = await this.post(route, event).catch(() => 0)
      if (status >= 200 && status < 300) return
      await pause(20)
    }
  }

  /** Gives the status of the answer. */
  async post(route: string, event: Event, secret = this.secret, at = seconds()): Promise<number> {
    const body = JSON.stringify(event, null, 2)
    const signature = `t=${at},v1=${createHmac('sha256', secret).update(`${at}.${body}`).digest('hex')}`
    const answer = await fetch(route, { method: 'POST', body, headers: { 'Stripe-Signature': signature } })
    await answer.arrayBuffer()
    return answer.status
  }
}
