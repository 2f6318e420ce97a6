import { toRaw } from 'vue'
import { isRecord } from '@/both/platform/selector'

/** Neither the device nor a call can copy what Vue has wrapped; files stay the files that they are. */
export function plain<Value>(value: Value): Value {
  const raw = toRaw(value)
  if (Array.isArray(raw)) return raw.map(plain) as Value
  if (!isRecord(raw) || Object.getPrototypeOf(raw) !== Object.prototype) return raw
  return Object.fromEntries(Object.entries(raw).map(([name, field]) => [name, plain(field)])) as Value
}
