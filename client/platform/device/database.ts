import { withStorage } from './storage'
import { resetTimeout, withTimeout } from './timeout'

/**
 * The page's IndexedDB, for larger data than the texts of `state.ts`: pending calls, photos that wait for their upload,
 * drafts, and the documents of a client's own screens. A browser may refuse all of it, and the page then works without.
 */
const places = ['calls', 'feeds', 'drafts', 'files'] as const
type Place = (typeof places)[number]

let opening: Promise<IDBDatabase> | undefined

function open(): Promise<IDBDatabase> {
  return (opening ??= new Promise((resolve, reject) => {
    const request = indexedDB.open('korvana', 2)
    request.addEventListener('upgradeneeded', () => {
      const { result } = request
      for (const place of places) if (!result.objectStoreNames.contains(place)) result.createObjectStore(place)
    })
    request.addEventListener('error', () => reject(request.error))
    request.addEventListener('success', () => {
      const database = request.result
      // Phones close the database of a page that was asleep. Another version of the page may also need it closed.
      database.addEventListener('close', () => (opening = undefined))
      database.addEventListener('versionchange', () => {
        database.close()
        opening = undefined
      })
      resolve(database)
    })
  }))
}

/**
 * The open transactions. Safari freezes a page that is left, for a possible return, and its transactions with it: all
 * later pages of the tab would wait for them. So they are aborted then, and retried if the page is shown again.
 */
const running = new Set<IDBTransaction>()
/** Set while the page is left. Settles when it is shown again. */
let shownAgain: Promise<void> | undefined
addEventListener('pagehide', () => {
  shownAgain = new Promise((resolve) => addEventListener('pageshow', () => resolve(), { once: true }))
  void shownAgain.then(() => (shownAgain = undefined))
  running.forEach(abort)
})

function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort()
  } catch {
    // The transaction has ended or is just ending: a commit cannot be undone.
  }
}

async function transact(place: Place, mode: IDBTransactionMode, act: (store: IDBObjectStore) => IDBRequest[]) {
  for (let tries = 1; ; tries++) {
    let transaction: IDBTransaction | undefined
    try {
      const database = await withTimeout(open())
      await shownAgain
      transaction = database.transaction(place, mode, { durability: 'strict' })
      running.add(transaction)
      const requests = act(transaction.objectStore(place))
      await withTimeout(endOf(transaction))
      resetTimeout()
      return requests.map(({ result }) => result)
    } catch (error) {
      opening = undefined
      if (transaction) abort(transaction)
      if (tries === 2) throw error
    } finally {
      if (transaction) running.delete(transaction)
    }
  }
}

const endOf = (transaction: IDBTransaction) => new Promise<void>((resolve, reject) => {
  transaction.addEventListener('complete', () => resolve())
  transaction.addEventListener('abort', () => reject(transaction.error))
})

/**
 * Runs a transaction that is committed explicitly. Otherwise a write would be lost if the page closes at this moment,
 * and a read would block the writes of all other pages if Safari freezes the page before the abort takes effect.
 */
const transactAndCommit = (place: Place, mode: IDBTransactionMode, act: (store: IDBObjectStore) => IDBRequest[]) =>
  transact(place, mode, (store) => {
    const requests = act(store)
    store.transaction.commit()
    return requests
  })

const write = (place: Place, act: (store: IDBObjectStore) => IDBRequest) =>
  transactAndCommit(place, 'readwrite', (store) => [act(store)])

/**
 * Returns the key of an entry in `localStorage`, which stands in for the database. Phones close the database of a page
 * that was asleep, some of them until a reload. `localStorage` reaches the disk more slowly, and holds no files.
 */
const fallbackKey = (place: Place, key: string) => `${place}/${key}`
const withoutFallback: readonly Place[] = ['feeds', 'files']

/** Stores an entry, or deletes it if `value` is `undefined`. Returns whether the device has stored it. */
export async function keep(place: Place, key: string, value: unknown): Promise<boolean> {
  // A page that is closing has no time for the database, but `localStorage` is written at once.
  if (shownAgain && !withoutFallback.includes(place)) keepAtOnce(place, key, value)
  try {
    await write(place, (store) => (value === undefined ? store.delete(key) : store.put(value, key)))
    withStorage((storage) => storage.removeItem(fallbackKey(place, key)))
    return true
  } catch (error) {
    console.warn('The device\'s database has failed', error)
    return !withoutFallback.includes(place) && keepAtOnce(place, key, value)
  }
}

const keepAtOnce = (place: Place, key: string, value: unknown): boolean =>
  withStorage((storage) => {
    if (value === undefined) storage.removeItem(fallbackKey(place, key))
    else storage.setItem(fallbackKey(place, key), JSON.stringify(value))
    return true
  }) ?? false

/** Replaces an entry by what `change` returns, or deletes it. One transaction, since other tabs write it too. */
export async function changeKept<Value>(
  place: Place, key: string, change: (stored?: Value) => Value | undefined,
): Promise<void> {
  withStorage((storage) => {
    const text = storage.getItem(fallbackKey(place, key))
    if (text && !change(JSON.parse(text) as Value)) storage.removeItem(fallbackKey(place, key))
  })
  await transact(place, 'readwrite', (store) => {
    const reading = store.get(key) as IDBRequest<Value | undefined>
    reading.addEventListener('success', () => {
      const changed = change(reading.result)
      if (changed === undefined) store.delete(key)
      else if (changed !== reading.result) store.put(changed, key)
      // Explicit, since the page may be closed right after a save, which would undo this.
      store.transaction.commit()
    })
    return [reading]
  }).catch(console.warn)
}

export async function kept<Value>(place: Place): Promise<Map<string, Value>> {
  const spares = withStorage((storage) =>
    Object.entries<string>(storage).filter(([name]) => name.startsWith(fallbackKey(place, '')))
      .map(([name, text]) => [name.slice(fallbackKey(place, '').length), JSON.parse(text) as Value] as const)) ?? []
  try {
    const answers = await transactAndCommit(place, 'readonly', (store) => [store.getAllKeys(), store.getAll()])
    const [keys, values] = answers as [string[], Value[]]
    return new Map([...keys.map((key, index) => [key, values[index]!] as const), ...spares])
  } catch (error) {
    console.warn('The device\'s database has failed', error)
    return new Map(spares)
  }
}

/** Returns the stored documents of a subscription. These are never in `localStorage`. */
export const keptFeed = <Value>(key: string): Promise<Value | undefined> =>
  transactAndCommit('feeds', 'readonly', (store) => [store.get(key)]).then(([value]) => value as Value, () => undefined)

export const forget = (place: Place): Promise<unknown> =>
  write(place, (store) => store.clear()).catch(console.warn)
