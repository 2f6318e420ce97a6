import { setTimeout as pause } from 'node:timers/promises'
import { report } from '../../report'
import type { Change } from '../documents/changes'
import type { ServerCollection } from '../documents/types'
import type { Database } from '../engines/database'

/**
 * A changed document. A short one is included, and a deleted one has `null` as its version. With neither, the receiver
 * has to read the document.
 */
export type ChangeNotice = [collection: ServerCollection, id: string, version?: number | null, document?: object]
/**
 * A message to the other processes. Without notices it is the last of a process that has ended properly. During an
 * update, old and new versions exchange these messages, so the old ones must be able to ignore what is added.
 */
export type Payload = [origin: string, ...notices: ChangeNotice[]]

export const channel = 'korvana'
/** PostgreSQL accepts less than 8000 bytes. */
const longestPayload = 7900
/**
 * Milliseconds in which notices are collected, the longer the more there are: no transaction can commit while
 * PostgreSQL stores a message.
 */
const pace = (notices: number) => Math.min(Math.max(notices, 5), 20)
const payloadsAtOnce = 50
/** Above this number documents are not included: serialising thousands would block everybody. */
const mostWrittenOut = 20
/** Milliseconds. After a longer delay, a document may be outdated and is not included. */
const staysFresh = 10_000

/** A notice as JSON, without its closing bracket. */
interface Waiting {
  name: string
  /** The version and the document. */
  rest: string
  since: number
}

/** Tells the other processes on the database what this one has committed. */
export class Notifier {
  private waiting: Waiting[] = []
  private sending?: Promise<void>
  private isClosing = false

  constructor(private readonly database: Pick<Database, 'notify'>, private readonly origin: string) {}

  /** Notifies the other processes. Without `isCertain` the commit may have failed, so they read the documents. */
  tell(changes: readonly Change[], isCertain = true): void {
    const since = performance.now()
    const comeAlong = isCertain && changes.length <= mostWrittenOut
    for (const change of changes) {
      const isShort = comeAlong && !change.history
      const text = isShort ? change.text() : undefined
      const rest = text ? `,${change.version},${text}` : ',null'
      const name = JSON.stringify([change.collection, change.id]).slice(0, -1)
      this.waiting.push({ name, rest: isShort && rest.length < longestPayload ? rest : '', since })
    }
    // With nothing to send, `sendAll` would end before `sending` is set, which would then stay set for ever.
    if (this.waiting.length) this.sending ??= this.sendAll()
  }

  /** Sends the rest, and then the last message. */
  async close(): Promise<void> {
    this.isClosing = true
    await this.sending
    await this.database.notify(channel, [JSON.stringify([this.origin])]).catch(() => {})
  }

  private async sendAll(): Promise<void> {
    while (this.waiting.length) {
      const { payloads, count } = this.written()
      try {
        await this.database.notify(channel, payloads)
        this.waiting.splice(0, count)
        await pause(pace(count))
      } catch (error) {
        report('Aviso a otros procesos', error)
        if (this.isClosing) break
        await pause(1000)
      }
    }
    this.sending = undefined
  }

  /** Returns the messages of one round, and the number of notices in them. */
  private written(): { payloads: string[]; count: number } {
    const beginning = JSON.stringify([this.origin]).slice(0, -1)
    const payloads: string[] = []
    let payload = ''
    let length = longestPayload
    let count = 0
    for (const { name, rest, since } of this.waiting) {
      const isFresh = performance.now() - since < staysFresh
      const whole = `,${name}${isFresh ? rest : ''}]`
      const notice = Buffer.byteLength(whole) < longestPayload - 100 ? whole : `,${name}]`
      const bytes = Buffer.byteLength(notice)
      if (length + bytes > longestPayload) {
        if (payload) payloads.push(`${payload}]`)
        if (payloads.length === payloadsAtOnce) return { payloads, count }
        payload = beginning
        length = beginning.length + 1
      }
      payload += notice
      length += bytes
      count++
    }
    return { payloads: [...payloads, `${payload}]`], count }
  }
}
