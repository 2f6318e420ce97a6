import { toRaw } from 'vue'
import { isRecord } from '@/both/platform/selector'

/** Returns a copy without Vue's proxies, which can neither be stored nor sent. Files are not copied. */
export function plain<Value>(value: Value): Value {
  const raw = toRaw(value)
  if (Array.isArray(raw)) return raw.map(plain) as Value
  if (!isRecord(raw) || Object.getPrototypeOf(raw) !== Object.prototype) return raw
  return Object.fromEntries(Object.entries(raw).map(([name, field]) => [name, plain(field)])) as Value
}
