import { computed, ref, watch } from 'vue'
import type { Role } from '@/collections/people'
import { ask, sendLeftCalls } from '../connection/calls'
import { forgetFeeds, keepFeeds } from '../connection/feeds'
import { findLasting } from '../connection/lastingLogin'
import { leaveLogin } from '../connection/leftLogins'
import { cache, currentLogin, keepLogin } from '../connection/page'
import type { Login } from '../connection/serverConnection'
import { subscribe } from '../connection/subscriptions'
import { kindOf } from '../reason'
import { forgetAccount } from '../state'
import { reportActivity } from './activity'
import { deviceMark } from './device'

/** The account that is signed in on this page, and its roles. */

const { ready } = subscribe('account')

/** The signed-in account, once the page has received it. */
export const account = computed(() => cache.collection('accounts').findOne())
export const userId = computed(() => account.value?._id)
/** True while a stored login is being resumed, until the server has answered. */
export const isSigningIn = () => !ready.value && currentLogin() !== undefined

export const hasRole = (role: Role) => account.value?.roles.includes(role) ?? false
/** True if the account belongs to neither a client nor a trainer, because its sign-up was not finished. */
export const lacksRole = computed(() => account.value?.roles.length === 0)
export const isTrainer = () => hasRole('professional') || hasRole('collaborator')

/** Settles once the roles of the user are known. Visitors have none, so for them it settles at once. */
export const rolesReady = new Promise<void>((resolve) => {
  if (currentLogin()) watch(ready, (now) => now && resolve(), { immediate: true })
  else void signInAgain().catch(console.warn).finally(resolve)
})

type Heard = () => void
/** Called with the id of the account that was signed in before, if there was one. */
type HeardLogin = (former?: string) => void
const loginHooks = new Set<HeardLogin>()
const logoutHooks = new Set<Heard>()

/** Adds a callback for every sign-in on this page, including a resumed login. */
export const onLogin = (heard: HeardLogin) => void loginHooks.add(heard)
/** Adds a callback for every sign-out. It runs before the state of the account is deleted. */
export const onLogout = (heard: Heard) => void logoutHooks.add(heard)

/** True once the login was ended elsewhere, as by a change of password on another device. The login page says so. */
export const hasLoginEnded = ref(false)
const wasSignedIn = currentLogin() !== undefined

watch(userId, (id, previous) => {
  hasLoginEnded.value = !id && !!previous
  if (!id) {
    keepLogin(undefined)
    for (const heard of logoutHooks) heard()
  }
  if (previous) forgetKept()
  if (id) for (const heard of loginHooks) heard(previous)
}, { flush: 'sync' })

// The login may also have ended while the page was closed. The next user must not see what the page had stored.
void rolesReady.then(() => {
  if (userId.value) return
  hasLoginEnded.value ||= wasSignedIn
  forgetKept()
})

function forgetKept(): void {
  forgetAccount()
  forgetFeeds()
}

/**
 * Creates an account, and with `complete` its client or trainer. The server accepts `complete` only on the connection
 * on which the password was sent, so the password is sent again after a reconnection.
 */
export async function signUp(email: string, password: string, complete: () => Promise<unknown>): Promise<void> {
  await ask('userSignup', email, password)
  try {
    await complete()
  } catch (error) {
    if (kindOf(error) !== 'noAccountYet') throw error
    await ask('userSignup', email, password)
    await complete()
  }
}

export async function signIn(email: string, password: string): Promise<void> {
  enter(await ask('login', email, password, deviceMark()))
  reportActivity()
}

/** Restores the login from its cookies, since a browser may delete everything that the page has stored. */
async function signInAgain(): Promise<void> {
  const login = await findLasting()
  if (login && await ask('resume', login.accountId, login.token)) enter(login)
}

function enter(login: Login): void {
  const former = currentLogin()
  keepLogin(login)
  // Somebody else may still be signed in when a person opens an invitation or the link for a new password.
  if (former && former.accountId !== login.accountId) leaveLogin(former)
  keepFeeds()
  void sendLeftCalls()
}
