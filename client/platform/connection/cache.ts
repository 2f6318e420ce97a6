import { shallowReactive, toRaw } from 'vue'
import { type Edit, edited, sharing } from '@/both/platform/edits'
import type { Sets } from '@/both/platform/protocol'
import { isRecord, matcher, type Selector } from '@/both/platform/selector'
import type { New, Store, Stored } from '@/both/platform/store'
import type { CollectionName, Documents } from '@/collections/documents'
import type { Document } from '@/collections/types'

/** The signed-in account, as the page knows it. */
interface OwnAccount extends Document {
  email: string
  isUnconfirmed?: true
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
  private optimistic = new Map<string, Map<object, T | undefined>>()

  get(id: string | undefined): T | undefined {
    return id === undefined ? undefined : this.documents.get(id)
  }

  /** Lists leave out what is long. This gives a document with all of it, once that has come. */
  whole<Whole extends T>(id: string | undefined, isWhole: (document: T) => document is Whole): Whole | undefined {
    const document = this.get(id)
    return document && isWhole(document) ? document : undefined
  }

  find(test?: Test<T>): T[] {
    const all = [...this.documents.values()]
    return test ? all.filter(test) : all
  }

  findOne(test?: Test<T>): T | undefined {
    for (const document of this.documents.values()) if (!test || test(document)) return document
    return undefined
  }

  set(feed: string, document: T): void {
    let parts = this.parts.get(document._id)
    if (!parts) this.parts.set(document._id, (parts = new Map()))
    const part = sharing(parts.get(feed), document)
    parts.delete(feed)
    parts.set(feed, part)
    this.refresh(document._id)
  }

  /** What the device has kept from an earlier time is older than all that the server has given. */
  setEarlier(feed: string, document: T): void {
    this.parts.set(document._id, new Map([[feed, document], ...(this.parts.get(document._id) ?? [])]))
    this.refresh(document._id)
  }

  /** What this feed has given of a document. */
  given(feed: string, id: string): T | undefined {
    return this.parts.get(id)?.get(feed)
  }

  /** Edits apply to what this feed has given, never to the union or to an optimistic form. */
  edit(feed: string, id: string, edits: Edit[]): void {
    const part = this.parts.get(id)?.get(feed)
    if (part) this.set(feed, edited(part, edits))
  }

  remove(feed: string, id: string): void {
    const parts = this.parts.get(id)
    if (!parts?.delete(feed)) return
    if (!parts.size) this.parts.delete(id)
    this.refresh(id)
  }

  apply(call: object, id: string, document: T | undefined): void {
    const forms = this.optimistic.get(id) ?? new Map<object, T | undefined>()
    forms.set(call, document)
    this.optimistic.set(id, forms)
    this.refresh(id)
  }

  drop(call: object): void {
    for (const [id, forms] of this.optimistic) {
      if (!forms.delete(call)) continue
      if (!forms.size) this.optimistic.delete(id)
      this.refresh(id)
    }
  }

  /** All that the server alone has given. */
  stored(): Map<string, T> {
    return new Map([...this.parts.keys()].map((id) => [id, this.union(id)!]))
  }

  /** In place of all that calls under way have done so far. What comes out the same is not drawn anew. */
  reapply(forms: Map<string, Map<object, T | undefined>>): void {
    const changed = new Set([...this.optimistic.keys(), ...forms.keys()])
    this.optimistic = forms
    for (const id of changed) this.refresh(id)
  }

  private refresh(id: string): void {
    const forms = this.optimistic.get(id)
    const document = forms ? [...forms.values()].at(-1) : this.union(id)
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

interface Reapplied {
  handle: object
  newId(): string
  run(db: Store): Promise<unknown>
}

/** One collection while calls are worked out anew. */
interface View {
  documents: Map<string, Document>
  forms: Map<string, Map<object, Document | undefined>>
}

export class Cache {
  private readonly collections = new Map<CachedName, Cached<Document>>()
  /** For each subscription its queries, and the documents that each has given. */
  private readonly feeds = new Map<number, { collection: CachedName; ids: Set<string> }[]>()

  collection<K extends CachedName>(name: K): Cached<CachedDocuments[K]> {
    let collection = this.collections.get(name)
    if (!collection) this.collections.set(name, (collection = new Cached()))
    return collection as unknown as Cached<CachedDocuments[K]>
  }

  /** Told whenever a subscription has given something. */
  heard?: (subscription: number) => void

  /** What a subscription has given, as it stands now. */
  given(subscription: number): Sets {
    return (this.feeds.get(subscription) ?? []).map(({ collection, ids }, index) =>
      [collection, [...ids].flatMap((id) => this.stored(collection).given(`${subscription}/${index}`, id) ?? [])])
  }

  /** All that a subscription gives, in place of what it gave before. */
  replace(subscription: number, sets: Sets, { isEarlier = false } = {}): void {
    const previous = this.feeds.get(subscription) ?? []
    const feeds = sets.map(([collection, documents]) => ({ collection, ids: new Set(documents.map(({ _id }) => _id)) }))
    sets.forEach(([collection, documents], index) => {
      const stored = this.stored(collection)
      for (const document of documents) {
        if (isEarlier) stored.setEarlier(`${subscription}/${index}`, document)
        else stored.set(`${subscription}/${index}`, document)
      }
    })
    previous.forEach(({ collection, ids }, index) => {
      const kept = feeds[index]?.collection === collection ? feeds[index].ids : undefined
      for (const id of ids) if (!kept?.has(id)) this.stored(collection).remove(`${subscription}/${index}`, id)
    })
    if (sets.length) this.feeds.set(subscription, feeds)
    else this.feeds.delete(subscription)
  }

  set(subscription: number, index: number, document: Document): void {
    const feed = this.feeds.get(subscription)?.[index]
    if (!feed) return
    feed.ids.add(document._id)
    this.stored(feed.collection).set(`${subscription}/${index}`, document)
    this.heard?.(subscription)
  }

  edit(subscription: number, index: number, id: string, edits: Edit[]): void {
    const feed = this.feeds.get(subscription)?.[index]
    if (feed) this.stored(feed.collection).edit(`${subscription}/${index}`, id, edits)
    this.heard?.(subscription)
  }

  drop(subscription: number, index: number, id: string): void {
    const feed = this.feeds.get(subscription)?.[index]
    if (feed?.ids.delete(id)) this.stored(feed.collection).remove(`${subscription}/${index}`, id)
    this.heard?.(subscription)
  }

  /**
   * Works out anew what calls under way do, one after the other on what the server has given by now, and shows the
   * outcome at once: a mutation's copy of a document would hide what others have changed since.
   */
  async reapply(calls: Reapplied[], isCurrent: () => boolean): Promise<void> {
    const views = new Map<CachedName, View>()
    const view = (name: CachedName) => {
      let found = views.get(name)
      if (!found) views.set(name, (found = { documents: this.stored(name).stored(), forms: new Map() }))
      return found
    }
    for (const { handle, newId, run } of calls) {
      const stored = (name: CollectionName): Stored<Document> => {
        const { documents, forms } = view(name)
        const write = (id: string, document: Document | undefined) => {
          if (document) documents.set(id, document)
          else documents.delete(id)
          forms.set(id, (forms.get(id) ?? new Map<object, Document | undefined>()).set(handle, document))
        }
        const read = {
          get: (id: string) => documents.get(id),
          find: (test: Test<Document>) => [...documents.values()].filter(test),
          findOne: (test: Test<Document>) => [...documents.values()].find(test),
        }
        return optimisticCollection(read, write, newId)
      }
      await run(new Proxy({} as Store, { get: (_, name) => stored(name as CollectionName) })).catch(() => {})
    }
    // A call that has begun or ended meanwhile is on neither side.
    if (!isCurrent()) return
    for (const [name, collection] of this.collections) collection.reapply(views.get(name)?.forms ?? new Map())
  }

  /** The cache as a mutation sees it: what it writes shows at once, and is gone when the call has ended. */
  optimistic(newId: () => string): { handle: object; db: Store; end(): void } {
    const call = {}
    const stored = <K extends CollectionName>(name: K): Stored<Documents[K]> => {
      const collection = this.collection(name) as unknown as Cached<Documents[K]>
      const write = (id: string, document: Documents[K] | undefined) => collection.apply(call, id, document)
      return optimisticCollection(collection, write, newId)
    }
    const db = new Proxy({} as Store, { get: (_, name) => stored(name as CollectionName) })
    const end = () => this.collections.forEach((collection) => collection.drop(call))
    return { handle: call, db, end }
  }

  private stored(name: CachedName): Cached<Document> {
    return this.collection(name) as unknown as Cached<Document>
  }
}

function optimisticCollection<T extends Document>(
  collection: Pick<Cached<T>, 'get'> & { find(test: Test<T>): T[]; findOne(test: Test<T>): T | undefined },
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
      const stored = ('_id' in document ? document : { _id: newId(), ...document }) as unknown as T
      write(stored._id, stored)
      return stored
    },
    update: async (id, change) => update(id, change),
    updateEach: async (ids, change) => ids.flatMap((id) => update(id, change) ?? []),
    remove: async (id) => write(id, undefined),
  }
}
