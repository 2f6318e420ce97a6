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

/** Sends events to the platform's webhook, one after the other, and signed like those of the real service. */
export class Events {
  /** The address of the webhook. Without it, events wait. */
  private route?: string
  private readonly waiting: Event[] = []
  private sending: Promise<unknown> = Promise.resolve()
  /** All events, the oldest first. */
  readonly all: Event[] = []
  /** A source of random numbers. With it, events are late, simultaneous, in another order or repeated. */
  random?: () => number

  constructor(private readonly secret: string) {}

  add(account: string, type: Event['type'], about: object): void {
    const event: Event = {
      id: newId('evt'), object: 'event', type, account, livemode: false, data: { object: structuredClone(about) },
    }
    this.all.push(event)
    this.waiting.push(event)
    void this.sendTo(this.route)
  }

  /** Sends waiting and later events to `route`, or holds them back without one. Resolves when none is being sent. */
  async sendTo(route?: string): Promise<void> {
    this.route = route
    const { random, waiting } = this
    for (const event of route ? waiting.splice(0) : []) {
      const send = () => this.sendWithRetries(route ?? '', event)
      const isTwice = random && random() < 0.2
      this.sending = random
        ? Promise.all([this.sending, ...isTwice ? [send()] : [], pause(random() * 30).then(send)])
        : this.sending.then(send)
    }
    const { sending } = this
    await sending
    if (sending !== this.sending) await this.sendTo(this.route)
  }

  /** Drops the events that wait. */
  dropWaiting(): void {
    this.waiting.length = 0
  }

  /** Sends an event up to 20 times, until it is answered with a success. The real service goes on for days. */
  private async sendWithRetries(route: string, event: Event): Promise<void> {
    for (let tries = 0; tries < 20; tries++) {
      const status = await this.post(route, event).catch(() => 0)
      if (status >= 200 && status < 300) return
      await pause(20)
    }
  }

  /** Sends an event once, and returns the status of the answer. */
  async post(route: string, event: Event, secret = this.secret, at = seconds()): Promise<number> {
    const body = JSON.stringify(event, null, 2)
    const signature = `t=${at},v1=${createHmac('sha256', secret).update(`${at}.${body}`).digest('hex')}`
    const answer = await fetch(route, { method: 'POST', body, headers: { 'Stripe-Signature': signature } })
    await answer.arrayBuffer()
    return answer.status
  }
}
