import { editsBetween } from '@/both/platform/edits'
import { Condition, valueAt } from '@/both/platform/selector'
import type { Document } from '@/collections/types'
import { KeyedLock } from '../../keyedLock'
import { type Fields, pick } from './fields'
import { grownIn, Histories, type History, whole } from './history'
import type { ServerCollection } from './types'

/** A document that was inserted, updated or deleted. */
export class Change {
  private readonly texts = new Map<Fields | undefined, string | undefined>()
  private readonly editTexts = new Map<string | undefined, string | undefined>()

  constructor(
    readonly collection: ServerCollection,
    readonly id: string,
    /** Counts the document's changes. `Infinity` for a deletion: ids that pages know are never used again. */
    readonly version: number,
    /** Without its history, if that is stored separately (`history.ts`). Missing after a deletion. */
    readonly document?: Document,
    /** The state before, if this process knows it. */
    readonly previous?: Change,
    readonly history?: History,
  ) {}

  /** The history, if this change has changed it. */
  get newHistory(): History | undefined {
    return this.history?.key === this.previous?.history?.key ? undefined : this.history
  }

  /** Returns the document with these fields, or `undefined` if they need a history that was not read. */
  private shown(fields?: Fields): Document | undefined {
    const { collection, document: rest, history } = this
    if (!rest || !history || !grownIn(collection, fields).length) return rest && pick(rest, fields)
    return history.text === undefined ? undefined : pick(whole(collection, { rest, history }), fields)
  }

  /** Returns `shown` as JSON for pages, serialised once for all that get the same fields. */
  text(fields?: Fields): string | undefined {
    if (!this.texts.has(fields)) {
      const shown = this.shown(fields)
      this.texts.set(fields, shown && JSON.stringify(shown))
    }
    return this.texts.get(fields)
  }

  /** Characters of the whole document, as far as it was read. */
  get length(): number {
    return (this.text() ?? this.ownText())?.length ?? 0
  }

  /** Returns the document as JSON without its history, as this process remembers it. */
  ownText(): string | undefined {
    return this.history ? JSON.stringify(this.document) : this.text()
  }

  /** Returns the edits since `previous` as JSON, or `undefined` if that is unknown or the whole document is shorter. */
  edits(fields?: Fields): string | undefined {
    const key = JSON.stringify(fields)
    if (!this.editTexts.has(key)) this.editTexts.set(key, this.newEdits(fields))
    return this.editTexts.get(key)
  }

  private newEdits(fields?: Fields): string | undefined {
    const { previous, document } = this
    if (!previous?.document || !document) return undefined
    const isHistoryLeft = previous.history?.key === this.history?.key
    const [before, after] = isHistoryLeft
      ? [pick(previous.document, fields), pick(document, fields)]
      : [previous.shown(fields), this.shown(fields)]
    if (!before || !after) return undefined
    const text = JSON.stringify(editsBetween(before, after))
    // A few edits are sent in any case. To compare them, a large document would have to be serialised.
    return text.length > 1000 && text.length > (this.text(fields)?.length ?? Infinity) ? undefined : text
  }
}

export interface Watcher {
  consider(change: Change): void
  /** Called when changes may have been missed. */
  reload(): void
}

/**
 * Notifies the watchers that a change may concern. They are found by a value of the document (`keysOf`), so that a
 * change costs nothing for all others.
 */
export class Changes {
  /** Has to be held for the ids of changed documents, so that their versions are published in order. */
  readonly lock = new KeyedLock()
  /** Notifies the other processes, if the database is shared. */
  otherProcesses?: { tell(changes: readonly Change[], isCertain?: boolean): void; close(): Promise<void> }
  readonly histories = new Histories()
  /** Called after each published change. `isHeld` tells whether a watcher holds the document. */
  afterPublish?: (change: Change, isHeld: boolean) => void
  private readonly collections = new Map<ServerCollection, Watchers>()

  watchers(collection: ServerCollection): Watchers {
    let watchers = this.collections.get(collection)
    if (!watchers) this.collections.set(collection, (watchers = new Watchers()))
    return watchers
  }

  publish(change: Change): void {
    // A deleted document must not stay in memory.
    if (!change.document) this.histories.forget(change.id)
    const watchers = this.collections.get(change.collection)
    watchers?.tell(change)
    this.afterPublish?.(change, !!watchers?.isHeld(change.id))
  }

  watched(collection: ServerCollection): boolean {
    return !!this.collections.get(collection)?.size
  }

  reload(): void {
    for (const watchers of this.collections.values()) watchers.reload()
  }
}

type Key = [path: string, value: unknown]

export class Watchers {
  private readonly keysOf = new Map<Watcher, Key[] | undefined>()
  private readonly byPath = new Map<string, Map<unknown, Set<Watcher>>>()
  private readonly unkeyed = new Set<Watcher>()
  /** Watchers that are reading get every change: it may concern a document that they are about to hold. */
  readonly reading = new Set<Watcher>()
  /** The watchers that hold a document. They have to know when it no longer matches. */
  private readonly holders = new Map<string, Set<Watcher>>()

  get size(): number {
    return this.keysOf.size
  }

  add(watcher: Watcher, selector: object): void {
    const keys = keysOf(selector)
    this.keysOf.set(watcher, keys)
    if (!keys) this.unkeyed.add(watcher)
    for (const [path, value] of keys ?? []) {
      let values = this.byPath.get(path)
      if (!values) this.byPath.set(path, (values = new Map()))
      addTo(values, value, watcher)
    }
  }

  remove(watcher: Watcher, held: Iterable<string>): void {
    for (const [path, value] of this.keysOf.get(watcher) ?? []) {
      const values = this.byPath.get(path)
      if (!values) continue
      removeFrom(values, value, watcher)
      if (!values.size) this.byPath.delete(path)
    }
    this.keysOf.delete(watcher)
    this.unkeyed.delete(watcher)
    this.reading.delete(watcher)
    for (const id of held) this.release(watcher, id)
  }

  hold(watcher: Watcher, id: string): void {
    addTo(this.holders, id, watcher)
  }

  isHeld(id: string): boolean {
    return this.holders.has(id)
  }

  release(watcher: Watcher, id: string): void {
    removeFrom(this.holders, id, watcher)
  }

  tell(change: Change): void {
    const concerned = new Set([...this.unkeyed, ...this.reading, ...(this.holders.get(change.id) ?? [])])
    if (change.document) {
      for (const [path, values] of this.byPath) {
        const value = valueAt(change.document, path)
        for (const single of Array.isArray(value) ? value : [value]) {
          for (const watcher of values.get(single) ?? []) concerned.add(watcher)
        }
      }
    }
    for (const watcher of concerned) watcher.consider(change)
  }

  reload(): void {
    for (const watcher of [...this.keysOf.keys()]) watcher.reload()
  }
}

/** Returns field values of which each matching document has at least one, or `undefined` if the selector names none. */
function keysOf(selector: object): Key[] | undefined {
  const wanted = Object.entries(selector)
  for (const [path, value] of wanted) {
    if (path === 'anyOf') continue
    if (!(value instanceof Condition)) {
      if (typeof value === 'string') return [[path, value]]
    } else if (value.kind === 'oneOf') {
      return (value.operand as unknown[]).map((single): Key => [path, single])
    } else if (value.kind === 'containing' && typeof value.operand === 'string') {
      return [[path, value.operand]]
    }
  }
  const alternatives = wanted.find(([path]) => path === 'anyOf')?.[1] as object[] | undefined
  const keys = alternatives?.map(keysOf)
  if (keys?.every((key) => key !== undefined)) return keys.flat()
  const flag = wanted.find(([, value]) => typeof value === 'boolean')
  return flag && [flag]
}

function addTo<K, V>(sets: Map<K, Set<V>>, key: K, value: V): void {
  const set = sets.get(key)
  if (set) set.add(value)
  else sets.set(key, new Set([value]))
}

function removeFrom<K, V>(sets: Map<K, Set<V>>, key: K, value: V): void {
  const set = sets.get(key)
  set?.delete(value)
  if (!set?.size) sets.delete(key)
}
