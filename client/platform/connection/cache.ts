import { shallowReactive, toRaw } from 'vue'
import { applyEdits, type Edit, sharing } from '@/both/platform/edits'
import type { Sets } from '@/both/platform/protocol'
import { isRecord, matcher, type Selector } from '@/both/platform/selector'
import type { New, Store, Stored } from '@/both/platform/store'
import type { CollectionName, Documents } from '@/collections/documents'
import type { Document } from '@/collections/types'

/** The signed-in person's account, with the fields that the page receives. */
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
 * The documents of one collection that this page has received, in the order of their arrival. Reads are reactive. A
 * document of which several subscriptions give parts is their union. Never modify a document: its unchanged parts stay
 * the same objects, so that they are not rendered again.
 */
export class Cached<T extends Document> {
  private readonly documents = shallowReactive(new Map<string, T>())
  /** The parts of each document, by the feed (one query of a subscription) that has sent them, the newest last. */
  private readonly parts = new Map<string, Map<string, T>>()
  /** The optimistic changes of pending calls, by document and call: its new state, or `undefined` if it was removed. */
  private optimistic = new Map<string, Map<object, T | undefined>>()

  get(id: string | undefined): T | undefined {
    return id === undefined ? undefined : this.documents.get(id)
  }

  /** Returns the document if all of its fields have arrived: lists leave out long ones. */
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

  /** Adds a document that the device has stored earlier, as older than all that the server has sent. */
  setEarlier(feed: string, document: T): void {
    this.parts.set(document._id, new Map([[feed, document], ...(this.parts.get(document._id) ?? [])]))
    this.refresh(document._id)
  }

  /** Returns the part of a document that this feed has sent. */
  partOf(feed: string, id: string): T | undefined {
    return this.parts.get(id)?.get(feed)
  }

  /** Applies edits to the part that this feed has sent, and not to the union or to an optimistic state. */
  edit(feed: string, id: string, edits: Edit[]): void {
    const part = this.parts.get(id)?.get(feed)
    if (part) this.set(feed, applyEdits(part, edits))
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

  /** Returns the documents as the server has sent them, without optimistic changes. */
  stored(): Map<string, T> {
    return new Map([...this.parts.keys()].map((id) => [id, this.union(id)!]))
  }

  /** Replaces all optimistic changes. Documents that stay equal are not rendered again. */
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

/** A collection while pending calls are replayed. */
interface View {
  documents: Map<string, Document>
  forms: Map<string, Map<object, Document | undefined>>
}

export class Cache {
  private readonly collections = new Map<CachedName, Cached<Document>>()
  /** The queries of each subscription, with the ids of the documents that they have sent. */
  private readonly feeds = new Map<number, { collection: CachedName; ids: Set<string> }[]>()

  collection<K extends CachedName>(name: K): Cached<CachedDocuments[K]> {
    let collection = this.collections.get(name)
    if (!collection) this.collections.set(name, (collection = new Cached()))
    return collection as unknown as Cached<CachedDocuments[K]>
  }

  /** Called when a subscription has received a change. */
  onChange?: (subscription: number) => void

  /** Returns the present content of a subscription. */
  contentOf(subscription: number): Sets {
    return (this.feeds.get(subscription) ?? []).map(({ collection, ids }, index) =>
      [collection, [...ids].flatMap((id) => this.stored(collection).partOf(`${subscription}/${index}`, id) ?? [])])
  }

  /** Replaces the content of a subscription. `isEarlier` marks content from the device, and not from the server. */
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
    this.onChange?.(subscription)
  }

  edit(subscription: number, index: number, id: string, edits: Edit[]): void {
    const feed = this.feeds.get(subscription)?.[index]
    if (feed) this.stored(feed.collection).edit(`${subscription}/${index}`, id, edits)
    this.onChange?.(subscription)
  }

  drop(subscription: number, index: number, id: string): void {
    const feed = this.feeds.get(subscription)?.[index]
    if (feed?.ids.delete(id)) this.stored(feed.collection).remove(`${subscription}/${index}`, id)
    this.onChange?.(subscription)
  }

  /**
   * Replays the mutations of all pending calls on the documents that the server has sent by now, and shows the result
   * at once. Otherwise the copy of a document that a mutation has changed would hide newer changes by others.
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
    // Outdated if a call has begun or ended meanwhile: `applyAgain` then replays all calls again.
    if (!isCurrent()) return
    for (const [name, collection] of this.collections) collection.reapply(views.get(name)?.forms ?? new Map())
  }

  /** Returns the cache as the mutation of one call sees it. Its writes show at once, until `end` removes them. */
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
