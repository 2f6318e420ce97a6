import { computed, ref, watch } from 'vue'
import type { FileKey } from '@/server/platform/files/callers'
import { hasRole, userId } from '../accounts/accounts'
import { ask } from '../connection/calls'
import { online } from '../connection/online'
import { currentLogin } from '../connection/page'
import { serviceWorkers } from '../device/storage'

/**
 * Fetches the key for files and stores it in a cookie, since browsers fetch pictures without the login. Each account
 * has its own cookie: the tabs of a browser may belong to different people, and fetch pictures in the background too.
 */

/** True if the page was opened signed in, with a service worker. Only then may the device have a client's pictures. */
let hasPictures = !!currentLogin() && !!serviceWorkers()?.controller
const isKeyComing = ref(!!currentLogin())

/** True if links to files work: not while the key is being fetched, except for a client's pictures on the device. */
export const canFetchFiles = computed(() => !isKeyComing.value || (hasPictures && hasRole('client')))

/** The account whose key this page has or has requested. */
let holder: string | undefined
/** The account for which files can be uploaded. */
export const sender = ref<string>()

/** Headers for uploads. They contain the key, since the browser may refuse cookies. */
export const uploadHeaders: Record<string, string> = {}

function renewOwn(): void {
  const login = currentLogin()
  if (online.value && login) void renew(login.accountId)
}
watch(online, renewOwn, { immediate: true })
// Renews the key daily, since a connection may last longer than the key.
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
    // The login or the connection has ended. The next one fetches the key.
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
