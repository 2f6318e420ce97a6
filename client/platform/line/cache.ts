import { shallowReactive, toRaw } from 'vue'
import { type Edit, edited, sharing } from '@/both/edits'
import { isRecord, matcher, type Selector } from '@/both/selector'
import type { New, Store, Stored } from '@/both/store'
import type { CollectionName, Documents } from '@/collections/documents'
import type { Document } from '@/collections/types'

/** The signed-in account, as the page knows it. */
interface OwnAccount extends Document {
  email: string
  roles: ('professional' | 'collaborator' | 'client')[]
}

export interface CachedDocuments extends Documents {
  accounts: OwnAccount
}
type CachedName = keyof CachedDocuments

type Test<T> = (document: T) => boolean

/**
 * The documents of one collection that this page has received, in the order in which they came. Reading is reactive.
 * Several subscriptions may give parts of one document; here it is their union. Whatever has not changed in a
 * document stays the very object that it was, so nobody may write into one.
 */
export class Cached<T extends Document> {
  private readonly documents = shallowReactive(new Map<string, T>())
  /** What each feed has given of a document, the newest last. */
  private readonly parts = new Map<string, Map<string, T>>()
  /** What calls under way have done to a document: its changed form, or nothing where it was removed. */
  private readonly provisional = new Map<string, Map<object, T | undefined>>()

  get(id: string | undefined): T | undefined {
    return id === undefined ? undefined : this.documents.get(id)
  }

  find(test?: Test<T>): T[] {
    const all = [...this.documents.values()]
    return test ? all.filter(test) : all
  }

  findOne(test?: Test<T>): T | undefined {
    for (const document of this.documents.values()) if (!test || test(document)) return document
    return undefined
  }

  give(feed: string, document: T): void {
    let parts = this.parts.get(document._id)
    if (!parts) this.parts.set(document._id, (parts = new Map()))
    const part = sharing(parts.get(feed), document)
    parts.delete(feed)
    parts.set(feed, part)
    this.refresh(document._id)
  }

  /** Edits apply to what this feed has given, never to the union or to a provisional form. */
  edit(feed: string, id: string, edits: Edit[]): void {
    const part = this.parts.get(id)?.get(feed)
    if (part) this.give(feed, edited(part, edits))
  }

  take(feed: string, id: string): void {
    const parts = this.parts.get(id)
    if (!parts?.delete(feed)) return
    if (!parts.size) this.parts.delete(id)
    this.refresh(id)
  }

  try(call: object, id: string, document: T | undefined): void {
    const tries = this.provisional.get(id) ?? new Map<object, T | undefined>()
    tries.set(call, document)
    this.provisional.set(id, tries)
    this.refresh(id)
  }

  endTry(call: object, id: string): void {
    const tries = this.provisional.get(id)
    tries?.delete(call)
    if (!tries?.size) this.provisional.delete(id)
    this.refresh(id)
  }

  private refresh(id: string): void {
    const tried = this.provisional.get(id)
    const document = tried ? [...tried.values()].at(-1) : this.union(id)
    if (document) this.documents.set(id, sharing(toRaw(this.documents).get(id), document))
    else this.documents.delete(id)
  }

  private union(id: string): T | undefined {
    const parts = [...(this.parts.get(id)?.values() ?? [])]
    return parts.length < 2 ? parts[0] : (parts.reduce<unknown>(merge, undefined) as T)
  }
}

function merge(older: unknown, newer: unknown): unknown {
  if (!isRecord(older) || !isRecord(newer)) return newer
  const merged = { ...older }
  for (const [key, value] of Object.entries(newer)) merged[key] = merge(older[key], value)
  return merged
}

type Sets = [collection: CachedName, documents: Document[]][]

export class Cache {
  private readonly collections = new Map<CachedName, Cached<Document>>()
  /** For each subscription its queries, and the documents that each has given. */
  private readonly feeds = new Map<number, { collection: CachedName; ids: Set<string> }[]>()

  collection<K extends CachedName>(name: K): Cached<CachedDocuments[K]> {
    let collection = this.collections.get(name)
    if (!collection) this.collections.set(name, (collection = new Cached()))
    return collection as unknown as Cached<CachedDocuments[K]>
  }

  /** All that a subscription gives, in place of what it gave before. */
  replace(subscription: number, sets: Sets): void {
    const previous = this.feeds.get(subscription) ?? []
    const feeds = sets.map(([collection, documents]) => ({ collection, ids: new Set(documents.map(({ _id }) => _id)) }))
    sets.forEach(([collection, documents], index) => {
      for (const document of documents) this.given(collection).give(`${subscription}/${index}`, document)
    })
    previous.forEach(({ collection, ids }, index) => {
      const kept = feeds[index]?.collection === collection ? feeds[index].ids : undefined
      for (const id of ids) if (!kept?.has(id)) this.given(collection).take(`${subscription}/${index}`, id)
    })
    if (sets.length) this.feeds.set(subscription, feeds)
    else this.feeds.delete(subscription)
  }

  set(subscription: number, index: number, document: Document): void {
    const feed = this.feeds.get(subscription)?.[index]
    if (!feed) return
    feed.ids.add(document._id)
    this.given(feed.collection).give(`${subscription}/${index}`, document)
  }

  edit(subscription: number, index: number, id: string, edits: Edit[]): void {
    const feed = this.feeds.get(subscription)?.[index]
    if (feed) this.given(feed.collection).edit(`${subscription}/${index}`, id, edits)
  }

  drop(subscription: number, index: number, id: string): void {
    const feed = this.feeds.get(subscription)?.[index]
    if (feed?.ids.delete(id)) this.given(feed.collection).take(`${subscription}/${index}`, id)
  }

  /** The cache as a method's body sees it: what it writes shows at once, and is gone when the call has ended. */
  provisional(newId: () => string): { db: Store; end(): void } {
    const call = {}
    const written: [Cached<Document>, string][] = []
    const stored = <K extends CollectionName>(name: K): Stored<Documents[K]> => {
      const collection = this.collection(name) as unknown as Cached<Documents[K]>
      const write = (id: string, document: Documents[K] | undefined) => {
        written.push([collection as unknown as Cached<Document>, id])
        collection.try(call, id, document)
      }
      return provisionalCollection(collection, write, newId)
    }
    const db = new Proxy({} as Store, { get: (_, name) => stored(name as CollectionName) })
    return { db, end: () => written.forEach(([collection, id]) => collection.endTry(call, id)) }
  }

  private given(name: CachedName): Cached<Document> {
    return this.collection(name) as unknown as Cached<Document>
  }
}

function provisionalCollection<T extends Document>(
  collection: Cached<T>,
  write: (id: string, document: T | undefined) => void,
  newId: () => string,
): Stored<T> {
  function update(id: string, change: (document: T) => void): T | undefined {
    const document = collection.get(id)
    if (!document) return undefined
    const changed = structuredClone(document)
    change(changed)
    write(id, changed)
    return changed
  }

  return {
    get: async (id) => collection.get(id),
    find: async (selector: Selector<T>) => collection.find(matcher(selector)),
    findOne: async (selector: Selector<T>) => collection.findOne(matcher(selector)),
    async insert(document: New<T>) {
      const stored = { _id: newId(), ...document } as unknown as T
      write(stored._id, stored)
      return stored
    },
    update: async (id, change) => update(id, change),
    updateEach: async (ids, change) => ids.flatMap((id) => update(id, change) ?? []),
    remove: async (id) => write(id, undefined),
  }
}
