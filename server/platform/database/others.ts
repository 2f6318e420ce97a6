import { setImmediate as tick } from 'node:timers/promises'
import type { Document } from '@/collections/types'
import { report } from '../report'
import { Change, type Changes } from './changes'
import type { Database } from './database'
import type { ServerCollection } from './schema'
import { SqlText } from './sql'

type Notice = [collection: ServerCollection, id: string, origin: string]

const mostAtOnce = 500
const mostRemembered = 32 * 1024 * 1024

const keyOf = (collection: string, id: string) => `${collection} ${id}`

/**
 * Changes made through other processes arrive as notices, and go the same way as our own. All that arrive while some
 * are being read are read together next, so that the delay does not grow with their number.
 */
export async function hearOthers(database: Database, changes: Changes, processName: string): Promise<void> {
  const waiting = new Map<string, Notice>()
  const recent = new Recent()
  changes.afterTelling = (change, isHeld) => recent.keep(change, isHeld)
  let isReading = false

  async function tell(notices: Notice[]): Promise<void> {
    const sql = new SqlText()
    const selects = [...new Set(notices.map(([collection]) => collection))].map((name) => {
      const ids = notices.filter(([collection]) => collection === name).map(([, id]) => id)
      return `SELECT '${name}' AS collection, id, version, doc FROM "${name}" WHERE id = ANY(${sql.value(ids)})`
    })
    const rows = await database.query<{ collection: string; id: string; version: number; doc: Document }>(
      selects.join(' UNION ALL '),
      sql.values,
    )
    const found = new Map(rows.map((row) => [keyOf(row.collection, row.id), row]))
    for (const [collection, id] of notices) {
      const row = found.get(keyOf(collection, id))
      changes.publish(new Change(collection, id, row?.version ?? Infinity, row?.doc, recent.get(collection, id)))
    }
  }

  async function readAll(): Promise<void> {
    isReading = true
    // The notices of one transaction come in a row.
    await tick()
    while (waiting.size) {
      const notices = [...waiting.values()].slice(0, mostAtOnce)
      for (const [collection, id] of notices) waiting.delete(keyOf(collection, id))
      await changes.lock.run(notices.map(([, id]) => id), () => tell(notices)).catch((error: unknown) => {
        report('Aviso de otro proceso', error)
        // What they told of is unknown.
        changes.reload()
      })
    }
    isReading = false
  }

  await database.listen('korvana', (payload) => {
    if (!payload) return changes.reload()
    const notice = JSON.parse(payload) as Notice
    const [collection, id, origin] = notice
    if (origin === processName || !changes.watched(collection)) return
    waiting.set(keyOf(collection, id), notice)
    if (!isReading) void readAll()
  })
}

/** The documents that pages were last told of: a notice does not say what has changed, but comparing with them does. */
class Recent {
  private readonly documents = new Map<string, { version: number; text: string }>()
  private length = 0

  get(collection: ServerCollection, id: string): Change | undefined {
    const known = this.documents.get(keyOf(collection, id))
    return known && new Change(collection, id, known.version, JSON.parse(known.text) as Document)
  }

  keep(change: Change, isHeld: boolean): void {
    const key = keyOf(change.collection, change.id)
    this.forget(key)
    const text = isHeld && change.text()
    if (!text) return
    this.documents.set(key, { version: change.version, text })
    this.length += text.length
    for (const oldest of this.documents.keys()) {
      if (this.length <= mostRemembered) break
      this.forget(oldest)
    }
  }

  private forget(key: string): void {
    this.length -= this.documents.get(key)?.text.length ?? 0
    this.documents.delete(key)
  }
}
