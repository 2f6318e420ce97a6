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

/** Who is signed in on this page, and with which roles. */

const { ready } = subscribe('account')

/** The signed-in user's account, once it has reached the page. */
export const account = computed(() => cache.collection('accounts').findOne())
export const userId = computed(() => account.value?._id)
/** A login is being resumed and the server has not answered yet. */
export const isSigningIn = () => !ready.value && currentLogin() !== undefined

export const hasRole = (role: Role) => account.value?.roles.includes(role) ?? false
/** Signed in, but nobody: the sign-up stopped half-way. */
export const lacksRole = computed(() => account.value?.roles.length === 0)
export const isTrainer = () => hasRole('professional') || hasRole('collaborator')

/** Settles once the roles of the user are known; a visitor has none, and waits for nobody. */
export const rolesReady = new Promise<void>((resolve) => {
  if (currentLogin()) watch(ready, (now) => now && resolve(), { immediate: true })
  else void signInAgain().catch(console.warn).finally(resolve)
})

type Heard = () => void
/** The account that was signed in until now, if there was one. */
type HeardLogin = (former?: string) => void
const loginHooks = new Set<HeardLogin>()
const logoutHooks = new Set<Heard>()

/** Runs at every sign-in of this page, that of a resumed login included. */
export const onLogin = (heard: HeardLogin) => void loginHooks.add(heard)
/** Runs after every sign-out, before the state of the account is forgotten. */
export const onLogout = (heard: Heard) => void logoutHooks.add(heard)

/** It has ended without this page, by a change of password on another device for instance: the login page says so. */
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

// Or while the page was closed: what it had kept is not for the next one who signs in.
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
 * Makes an account, and somebody of it by `complete`. The server takes that only on the connection that has given the
 * password, so a new connection gives it again.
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

/** A browser may have deleted the login with all that the page had stored. */
async function signInAgain(): Promise<void> {
  const login = await findLasting()
  if (login && await ask('resume', login.accountId, login.token)) enter(login)
}

function enter(login: Login): void {
  const former = currentLogin()
  keepLogin(login)
  // Who follows an invitation, or the link for a new password, may do so where somebody else is still signed in.
  if (former && former.accountId !== login.accountId) leaveLogin(former)
  keepFeeds()
  void sendLeftCalls()
}
