import { withStorage } from './storage'
import { endSilence, withTimeout } from './timeout'

/**
 * What the page keeps on this device beside the small texts of `state.ts`: calls that wait for their answer, photos
 * that wait for their upload, what is being entered, and the documents of a client's own screens. A browser may refuse
 * all of it; the page then works as it would without.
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
      // Phones take the connection from a page that has slept, and another version may wait for its end.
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
 * Safari freezes a page that is left, for the way back, and with it what runs here: all later pages of the tab would
 * wait for that. So it ends with the page, and begins anew should she return.
 */
const running = new Set<IDBTransaction>()
/** Of a page that has been left. */
let comeback: Promise<void> | undefined
addEventListener('pagehide', () => {
  comeback = new Promise((resolve) => addEventListener('pageshow', () => resolve(), { once: true }))
  void comeback.then(() => (comeback = undefined))
  running.forEach(abort)
})

function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort()
  } catch {
    // It has ended, or is about to: nothing can take back a commit.
  }
}

async function transact(place: Place, mode: IDBTransactionMode, act: (store: IDBObjectStore) => IDBRequest[]) {
  for (let tries = 1; ; tries++) {
    let transaction: IDBTransaction | undefined
    try {
      const database = await withTimeout(open())
      await comeback
      transaction = database.transaction(place, mode, { durability: 'strict' })
      running.add(transaction)
      const requests = act(transaction.objectStore(place))
      await withTimeout(endOf(transaction))
      endSilence()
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
 * Committed at once. A page that ends in this moment would take a writing back; and one that Safari freezes, whose
 * aborting never gets through, would keep all others from writing where it reads.
 */
const atOnce = (place: Place, mode: IDBTransactionMode, act: (store: IDBObjectStore) => IDBRequest[]) =>
  transact(place, mode, (store) => {
    const requests = act(store)
    store.transaction.commit()
    return requests
  })

const write = (place: Place, act: (store: IDBObjectStore) => IDBRequest) =>
  atOnce(place, 'readwrite', (store) => [act(store)])

/**
 * Phones take the database from a page that has slept, some of them until it is loaded anew. What somebody has entered
 * is then kept as a text: slower to reach the disk, and without files.
 */
const spare = (place: Place, key: string) => `${place}/${key}`
const withoutSpare: readonly Place[] = ['feeds', 'files']

/** A value of `undefined` takes the entry away. Says whether the device has taken it. */
export async function keep(place: Place, key: string, value: unknown): Promise<boolean> {
  // Of a page that ends nothing else would be written in time.
  if (comeback && !withoutSpare.includes(place)) keepAtOnce(place, key, value)
  try {
    await write(place, (store) => (value === undefined ? store.delete(key) : store.put(value, key)))
    withStorage((storage) => storage.removeItem(spare(place, key)))
    return true
  } catch (error) {
    console.warn('The device\'s database has failed', error)
    return !withoutSpare.includes(place) && keepAtOnce(place, key, value)
  }
}

const keepAtOnce = (place: Place, key: string, value: unknown): boolean =>
  withStorage((storage) => {
    if (value === undefined) storage.removeItem(spare(place, key))
    else storage.setItem(spare(place, key), JSON.stringify(value))
    return true
  }) ?? false

/** Decides by what stands there now, whichever tab has written it. */
export async function changeKept<Value>(
  place: Place, key: string, change: (stored?: Value) => Value | undefined,
): Promise<void> {
  withStorage((storage) => {
    const text = storage.getItem(spare(place, key))
    if (text && !change(JSON.parse(text) as Value)) storage.removeItem(spare(place, key))
  })
  await transact(place, 'readwrite', (store) => {
    const reading = store.get(key) as IDBRequest<Value | undefined>
    reading.addEventListener('success', () => {
      const changed = change(reading.result)
      if (changed === undefined) store.delete(key)
      else if (changed !== reading.result) store.put(changed, key)
      // The page may end right after a save, and would take this back.
      store.transaction.commit()
    })
    return [reading]
  }).catch(console.warn)
}

export async function kept<Value>(place: Place): Promise<Map<string, Value>> {
  const spares = withStorage((storage) =>
    Object.entries<string>(storage).filter(([name]) => name.startsWith(spare(place, '')))
      .map(([name, text]) => [name.slice(spare(place, '').length), JSON.parse(text) as Value] as const)) ?? []
  try {
    const answers = await atOnce(place, 'readonly', (store) => [store.getAllKeys(), store.getAll()])
    const [keys, values] = answers as [string[], Value[]]
    return new Map([...keys.map((key, index) => [key, values[index]!] as const), ...spares])
  } catch (error) {
    console.warn('The device\'s database has failed', error)
    return new Map(spares)
  }
}

/** One of the documents, which are never among the texts. */
export const keptFeed = <Value>(key: string): Promise<Value | undefined> =>
  atOnce('feeds', 'readonly', (store) => [store.get(key)]).then(([value]) => value as Value, () => undefined)

export const forget = (place: Place): Promise<unknown> =>
  write(place, (store) => store.clear()).catch(console.warn)
