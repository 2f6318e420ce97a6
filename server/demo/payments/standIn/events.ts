import { createHmac } from 'node:crypto'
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
    for (const event of route ? this.waiting.splice(0) : []) {
      this.sending = this.sending.then(() => this.post(route ?? '', event)).catch(() => {})
    }
    const { sending } = this
    await sending
    if (sending !== this.sending) await this.sendTo(this.route)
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
