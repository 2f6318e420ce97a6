import { shallowReactive } from 'vue'
import { withStorage } from './device/storage'

/**
 * Declares state that screens share. An area declares the keys that it owns, and reads and writes them as the fields of
 * a reactive record. `undefined` deletes one.
 *
 *     export const chatState = declareState({ 'selected-chat': persistent<string>() })
 *     chatState['selected-chat'] = client._id
 *
 * Values are plain data, as documents are. They are copied, so a record that changes afterwards has to be set again. A
 * name that ends in `*` stands for many keys, such as one for each calendar event.
 */
export function declareState<Keys extends Record<string, Key<unknown>>>(keys: Keys): State<Keys> {
  const values = shallowReactive(new Map<string, unknown>(storedValues(keys)))

  function write(name: string, value: unknown): void {
    const key = keyOf(keys, name)
    const text = value === undefined ? undefined : JSON.stringify(value)
    if (text === undefined) values.delete(name)
    else values.set(name, JSON.parse(text))
    if (key?.isPersistent) store(name, key.belongsTo, text)
  }

  forgetters.push(() => {
    for (const name of [...values.keys()]) if (keyOf(keys, name)?.belongsTo === 'account') write(name, undefined)
  })

  const state: State<Keys> = {}
  return new Proxy(state, {
    get: (_, name) => values.get(String(name)),
    set(_, name, value) {
      write(String(name), value)
      return true
    },
  })
}

/** The owner of a key. Values of the account are deleted at sign-out, and values of the device stay. */
type Owner = 'account' | 'device'

interface Key<Value> {
  isPersistent: boolean
  belongsTo: Owner
  /** Never set: carries the type of the value. */
  holds?: Value
}

export const temporary = <Value>(belongsTo: Owner = 'account'): Key<Value> => ({ isPersistent: false, belongsTo })

/** Declares a key whose value survives a reload. */
export const persistent = <Value>(belongsTo: Owner = 'account'): Key<Value> => ({ isPersistent: true, belongsTo })

type Names<Declared> = Declared extends `${infer Start}*` ? `${Start}${string}` : Declared
type State<Keys extends Record<string, Key<unknown>>> = { [K in keyof Keys as Names<K>]?: Keys[K]['holds'] }

const forgetters: (() => void)[] = []

/** Deletes all values of the account at sign-out, including those of areas that this page has not loaded. */
export function forgetAccount(): void {
  for (const forget of forgetters) forget()
  withStorage((storage) => {
    for (const [name] of entriesOf(storage, accountMark)) store(name, 'account', undefined)
  })
}

function keyOf(keys: Record<string, Key<unknown>>, name: string): Key<unknown> | undefined {
  const standsFor = (pattern: string) => pattern.endsWith('*') && name.startsWith(pattern.slice(0, -1))
  return keys[Object.keys(keys).find(standsFor) ?? name]
}

const valuePrefix = 'state.'
/** The prefix of a mark beside each stored value of the account, for pages that do not know the key. */
const accountMark = 'state-of-account.'

function store(name: string, belongsTo: Owner, text: string | undefined): void {
  withStorage((storage) => {
    if (text === undefined) return [valuePrefix, accountMark].forEach((prefix) => storage.removeItem(prefix + name))
    if (belongsTo === 'account') storage.setItem(accountMark + name, '')
    storage.setItem(valuePrefix + name, text)
  })
}

function storedValues(keys: Record<string, Key<unknown>>): [name: string, value: unknown][] {
  const found: [string, unknown][] = []
  withStorage((storage) => {
    for (const [name, text] of entriesOf(storage, valuePrefix)) {
      if (!keyOf(keys, name)?.isPersistent) continue
      try {
        found.push([name, JSON.parse(text)])
      } catch {
        storage.removeItem(valuePrefix + name)
      }
    }
  })
  return found
}

const entriesOf = (storage: Storage, prefix: string) =>
  Object.entries<string>(storage)
    .filter(([entry]) => entry.startsWith(prefix))
    .map(([entry, text]) => [entry.slice(prefix.length), text] as const)
