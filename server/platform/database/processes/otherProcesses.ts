import { setImmediate as tick } from 'node:timers/promises'
import type { Document } from '@/collections/types'
import { report } from '../../report'
import { Change, type Changes } from '../documents/changes'
import { hasHistory, type History, type HistoryRow, historySql } from '../documents/history'
import { SqlText, togetherSql } from '../documents/sql'
import type { ServerCollection } from '../documents/types'
import type { Database, Row } from '../engines/database'
import { type ChangeNotice, channel, Notifier, type Payload } from './notifier'
import { watchForVanished } from './vanished'

const mostAtOnce = 500
const mostRemembered = 32 * 1024 * 1024

interface Told {
  collection: ServerCollection
  id: string
  version: number
  document?: Document
  history?: History
}

interface FoundRow extends Row, HistoryRow {
  collection: string
  id: string
  version: number
  doc: Document
}

const keyOf = (collection: string, id: string) => `${collection} ${id}`

const isToBeRead = ({ length }: ChangeNotice) => length === 2

/**
 * Publishes the changes of other processes like our own. Notices that arrive while others are being handled are
 * collected and handled together, so that the delay does not grow with their number.
 */
export async function followOtherProcesses(database: Database, changes: Changes, processName: string): Promise<void> {
  const waiting = new Map<string, ChangeNotice>()
  const recent = new Recent()
  changes.afterPublish = (change, isHeld) => recent.keep(change, isHeld)
  let isTelling = false

  async function tell(notices: ChangeNotice[]): Promise<void> {
    // A missing document may appear later: a call whose commit has failed is repeated, and uses the same ids.
    const mayBeBack = ([collection, id, version]: ChangeNotice) => !!version && recent.isGone(keyOf(collection, id))
    const unread = notices.filter((notice) => isToBeRead(notice) || mayBeBack(notice))
    const found = unread.length ? await read(unread) : []
    const told = notices.filter((notice) => !unread.includes(notice)).map(([collection, id, version, document]): Told =>
      ({ collection, id, version: version ?? Infinity, document: document as Document | undefined }))
    for (const { collection, id, version, document, history } of [...told, ...found]) {
      const key = keyOf(collection, id)
      if (version > recent.versionOf(key) || (document && recent.isGone(key))) {
        changes.publish(new Change(collection, id, version, document, recent.get(key, collection, id), history))
      }
    }
  }

  async function read(notices: ChangeNotice[]): Promise<Told[]> {
    const sql = new SqlText()
    // A change in a history can only be found by comparing it with the known one.
    const known = new Map(notices.map(([name, id]) => [id, recent.historyOf(keyOf(name, id))]))
    const selects = [...new Set(notices.map(([collection]) => collection))].map((name) => {
      const ids = notices.filter(([collection]) => collection === name).map(([, id]) => id)
      const former = ids.filter((id) => known.get(id))
      const keys = former.map((id) => known.get(id)!.key).join()
      const history = hasHistory(name)
        ? historySql(sql.value(keys), `id = ANY(${sql.value(former)})`)
        : ', NULL AS history_key, NULL AS history'
      return `SELECT '${name}' AS collection, id, version, doc${history} FROM "${name}"
        WHERE id = ANY(${sql.value(ids)})`
    })
    const rows = await database.query<FoundRow>(selects.join(' UNION ALL '), sql.values)
    const found = new Map(rows.map((row) => [keyOf(row.collection, row.id), row]))
    return notices.map(([collection, id]) => {
      const row = found.get(keyOf(collection, id))
      const history = row && changes.histories.take(id, row, known.get(id))
      return { collection, id, version: row?.version ?? Infinity, document: row?.doc, history }
    })
  }

  async function tellAll(): Promise<void> {
    isTelling = true
    await tick()
    while (waiting.size) {
      const notices = [...waiting.values()].slice(0, mostAtOnce)
      for (const [collection, id] of notices) waiting.delete(keyOf(collection, id))
      await changes.lock.run(notices.map(([, id]) => id), () => tell(notices)).catch((error: unknown) => {
        report('Aviso de otro proceso', error)
        // The changes in these notices are lost, so everything has to be read again.
        changes.reload()
      })
    }
    isTelling = false
  }

  function hear(notice: ChangeNotice): void {
    const [collection, id, version] = notice
    if (version === null) changes.histories.forget(id)
    if (!changes.watched(collection)) {
      if (!isToBeRead(notice)) recent.note(keyOf(collection, id), version ?? Infinity)
      return
    }
    const key = keyOf(collection, id)
    const earlier = waiting.get(key)
    // The document will be read in its newest version anyway.
    if (earlier && (isToBeRead(earlier) || (earlier[2] ?? Infinity) > (version ?? Infinity))) return
    waiting.set(key, notice)
    if (!isTelling) void tellAll()
  }

  /** Only one at a time: it may take half a minute, and other writers wait for its connection. */
  let puttingTogether: Promise<unknown> | undefined
  const processes = await watchForVanished(database.query, () => changes.reload(), async (areAllNew) => {
    changes.histories.mayBegin = areAllNew
    // A process of the previous version has started, and would not find the histories that were stored meanwhile.
    if (!areAllNew) await (puttingTogether ??= database.query(togetherSql('clients'))
      .catch((error: unknown) => report('Otros procesos', error))
      .finally(() => (puttingTogether = undefined)))
  })
  const notifier = new Notifier(database, processName)
  changes.otherProcesses = {
    tell: (...committed) => notifier.tell(...committed),
    async close() {
      processes.close()
      await notifier.close()
    },
  }
  const ownBeginning = JSON.stringify([processName]).slice(0, -1)
  await database.listen(channel, (payload) => {
    if (!payload) return changes.reload()
    if (payload.startsWith(ownBeginning)) return
    const [origin, ...notices] = JSON.parse(payload) as Payload
    if (!notices.length) processes.ended(origin)
    notices.forEach(hear)
  })
}

interface Remembered {
  version: number
  text: string
  history?: History
}

const sizeOf = ({ text = '', history }: Partial<Remembered> = {}) => text.length + (history?.text?.length ?? 0)

/** The last published state of each document, and its version. */
class Recent {
  /** Documents that pages hold. A new state is compared with them to find what has changed. */
  private readonly documents = new Map<string, Remembered>()
  private length = 0
  /** Kept for a minute or two: notices of different processes may arrive in the wrong order, but not that late. */
  private versions = new Map<string, number>()
  private olderVersions = new Map<string, number>()
  private since = performance.now()

  get(key: string, collection: ServerCollection, id: string): Change | undefined {
    const known = this.documents.get(key)
    if (!known) return undefined
    return new Change(collection, id, known.version, JSON.parse(known.text) as Document, undefined, known.history)
  }

  historyOf(key: string): History | undefined {
    return this.documents.get(key)?.history
  }

  versionOf(key: string): number {
    return this.versions.get(key) ?? this.olderVersions.get(key) ?? 0
  }

  isGone(key: string): boolean {
    return this.versionOf(key) === Infinity
  }

  note(key: string, version: number): void {
    if (performance.now() - this.since > 60_000) {
      this.olderVersions = this.versions
      this.versions = new Map()
      this.since = performance.now()
    }
    this.versions.set(key, Math.max(version, this.versionOf(key)))
  }

  keep(change: Change, isHeld: boolean): void {
    const { version, history } = change
    const key = keyOf(change.collection, change.id)
    if (change.document && this.isGone(key)) this.versions.set(key, version)
    else this.note(key, version)
    this.forget(key)
    const text = isHeld && change.ownText()
    if (!text) return
    this.documents.set(key, { version, text, history })
    this.length += sizeOf({ text, history })
    for (const oldest of this.documents.keys()) {
      if (this.length <= mostRemembered) break
      this.forget(oldest)
    }
  }

  private forget(key: string): void {
    this.length -= sizeOf(this.documents.get(key))
    this.documents.delete(key)
  }
}
