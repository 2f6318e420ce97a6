import { type Ref, ref, watch } from 'vue'
import { onLogin } from '../accounts/accounts'
import { withTabStorage } from '../device/storage'

const mark = 'visitor/'

/**
 * Returns the draft of a visitor without an account. It is stored for one tab only, and deleted at the next login,
 * because the device may be shared. Passwords are never stored.
 */
export function visitorDraft<Value extends { password?: string }>(purpose: string, initial: Value): Ref<Value> {
  const text = withTabStorage((storage) => storage.getItem(mark + purpose))
  const value = ref({ ...initial, ...(text && JSON.parse(text)) }) as Ref<Value>
  watch(value, (now) => {
    withTabStorage((storage) => storage.setItem(mark + purpose, JSON.stringify({ ...now, password: undefined })))
  }, { deep: true })
  return value
}

export function forgetVisitor(): void {
  withTabStorage((storage) => {
    for (const key of Object.keys(storage)) if (key.startsWith(mark)) storage.removeItem(key)
  })
}
onLogin(forgetVisitor)
