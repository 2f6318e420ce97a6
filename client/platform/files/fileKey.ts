import { computed, ref, watch } from 'vue'
import type { FileKey } from '@/server/platform/files/callers'
import { hasRole, userId } from '../accounts/accounts'
import { ask } from '../connection/calls'
import { online } from '../connection/online'
import { currentLogin } from '../connection/page'
import { serviceWorkers } from '../device/storage'

/**
 * A browser fetches pictures without the login, so the page keeps a key for files as a cookie. Its tabs may be of
 * different people, and one asks for pictures behind another too: each account has a cookie of its own.
 */

/** A client's app that opens signed in has pictures on the device. Who signs in later has none there yet. */
let hasPictures = !!currentLogin() && !!serviceWorkers()?.controller
const isKeyComing = ref(!!currentLogin())

/** Whether links to files can be followed: not while the key is on its way, but for those that need none. */
export const canFetchFiles = computed(() => !isKeyComing.value || (hasPictures && hasRole('client')))

/** The account whose key this page has, or has asked for. */
let holder: string | undefined
/** The account that files can be sent for. */
export const sender = ref<string>()

/** What is sent brings the key along: the browser may refuse cookies. */
export const uploadHeaders: Record<string, string> = {}

function renewOwn(): void {
  const login = currentLogin()
  if (online.value && login) void renew(login.accountId)
}
watch(online, renewOwn, { immediate: true })
// A connection may hold for longer than the key.
setInterval(renewOwn, 24 * 3_600_000)

watch(userId, (id) => {
  if (!id) forget()
  else if (id !== holder) void renew(id)
}, { flush: 'sync' })

async function renew(accountId: string): Promise<void> {
  if (accountId !== holder) isKeyComing.value = true
  holder = accountId
  try {
    keep(accountId, await ask('fileKey'))
    sender.value = accountId
  } catch {
    // The login has ended, or the connection: then the next one brings the key.
  } finally {
    isKeyComing.value = false
  }
}

function forget(): void {
  if (holder) keep(holder, { key: '', seconds: 0 })
  holder = sender.value = undefined
  hasPictures = false
}

function keep(accountId: string, { key, seconds }: FileKey): void {
  uploadHeaders['X-File-Key'] = `files=${key}`
  const secure = location.protocol === 'https:' ? '; Secure' : ''
  document.cookie = `files-${accountId}=${key}; Path=/files; Max-Age=${seconds}; SameSite=Lax${secure}`
}
