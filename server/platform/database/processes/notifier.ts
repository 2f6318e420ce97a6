import { setTimeout as pause } from 'node:timers/promises'
import { report } from '../../report'
import type { Change } from '../documents/changes'
import type { ServerCollection } from '../documents/types'
import type { Database } from '../engines/database'

/**
 * A document that was changed. Where it is short it comes along, and without it and a version it was removed. One
 * without both is to be read.
 */
export type ChangeNotice = [collection: ServerCollection, id: string, version?: number | null, document?: object]
/**
 * Without notices it is the last of a process that has told everything. While an update replaces one process after the
 * other, they hear each other: this may only gain what earlier versions can do without.
 */
export type Payload = [origin: string, ...notices: ChangeNotice[]]

export const channel = 'korvana'
/** The database takes less than 8000 bytes. */
const longestPayload = 7900
/**
 * While it writes down a notice, no transaction can be committed: so all of some milliseconds go together, the more of
 * them the more there are to tell.
 */
const pace = (notices: number) => Math.min(Math.max(notices, 5), 20)
const payloadsAtOnce = 50
/** To write out thousands of documents would hold up everybody. */
const mostWrittenOut = 20
/** What was kept waiting for longer may have been overtaken by a newer version. */
const staysFresh = 10_000

/** A notice, as JSON without its last bracket. */
interface Waiting {
  name: string
  /** The version and the document. */
  rest: string
  since: number
}

/** Notifies the other processes on the database of what this one has committed. */
export class Notifier {
  private waiting: Waiting[] = []
  private sending?: Promise<void>
  private isClosing = false

  constructor(private readonly database: Pick<Database, 'notify'>, private readonly origin: string) {}

  /** Where it is not certain that they were committed, the others look for themselves. */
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
    // With nothing to tell it would end before it is noted, and seem to be under way for ever.
    if (this.waiting.length) this.sending ??= this.sendAll()
  }

  /** Tells what is left, and that it was all. */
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

  /** As many notices as go at once, and their count. */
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
