import { watch } from 'vue'
import { outcomeUnknown } from '@/both/platform/protocol'
import type { Methods } from '@/server/declarations'
import type { Method } from '@/server/platform/declare'
import { onTabGone, ownTab } from '../device/tabs'
import { busy } from '../dialogs/busy'
import { toast } from '../dialogs/toasts'
import { giveBack, isRecordGone } from '../drafts/kept'
import { kindOf, reasonOf } from '../reason'
import { online } from './online'
import { callAtOnce, carryThrough, isUnderWay, newCall } from './optimistic'
import { countLate, currentOrigin, dropCall, keepCall, type KeptCall, leftCalls, outbox } from './outbox'
import { cache, connection, currentLogin } from './page'
import { CallError } from './serverConnection'

export type MethodName = keyof Methods
export type Input<N extends MethodName> = Methods[N] extends Method<infer I, unknown> ? I : never
type Answer<N extends MethodName> = Methods[N] extends Method<readonly unknown[], infer R> ? R : never

/** The keys of all members of a union, and the types of their values. */
type Named<W> = W extends unknown ? keyof W : never
type At<W, K> = W extends unknown ? (K extends keyof W ? W[K] : never) : never
/** Forbids fields that the method does not declare: the server would drop them silently. */
type Known<G, W> = unknown extends W ? G
  : G extends object ? { [K in keyof G]: K extends Named<W> ? Known<G[K], At<W, K>> : never } : G
/** The arguments of a call. `W` alone would allow unknown fields from a spread, and `G` alone widens literals. */
type Exactly<G, W> = W & G & Known<G, W>

/** Methods whose calls are never stored on the device. Calls of visitors are not, since no account would own them. */
type NeverKept = { anew: boolean } | { fleeting: boolean } | { who: 'anyone' | 'account' }
type FleetingName = { [N in MethodName]: Methods[N] extends NeverKept ? N : never }[MethodName]
type KeptName = Exclude<MethodName, FleetingName>

const page = { cache, connection, login: currentLogin }

/** Milliseconds that a screen waits for an answer. The call is stored by then, so the screen can go on without one. */
const patience = 2000
/** Pages that may send a call without getting an answer. Then the call is given up, since it may crash them. */
const mostPages = 10
/**
 * Tabs that may send a call one after the other, each because the one before has ended. Then the call waits for the
 * next page: a call that crashes pages must not end all open tabs.
 */
const mostTabs = 2

/**
 * Calls a method of the server. The call is stored on the device until the server has answered, even if the page is
 * closed. A failure is a `CallError`, whose `reason` can be shown.
 *
 * If the answer takes more than two seconds, or there is no connection, it gives `undefined` and the screen goes on. A
 * later refusal is then shown by itself, and the content returns to its form (`sentFrom`). If the device cannot store
 * the call, it waits for the answer.
 */
export const call = <N extends KeptName, G extends unknown[]>(name: N, ...args: Exactly<G, Input<N>>) =>
  answerOrLater(name, args) as Promise<Answer<N> | undefined>

/** Like `call`, but always waits for the answer, for screens that cannot go on without it. */
export async function callForAnswer<N extends KeptName, G extends unknown[]>(
  name: N, ...args: Exactly<G, Input<N>>
): Promise<Answer<N>> {
  const { kept, answer } = send(name, args)
  if (kept) void isSlow(kept, answer)
  return (await answer) as Answer<N>
}

/** Like `call`, but gives the new document's id at once. The caller has to handle a refusal of `answer`. */
export function callForId<N extends KeptName, G extends unknown[]>(
  name: N, ...args: Exactly<G, Input<N>>
): { id: string; answer: Promise<unknown> } {
  const { seed, answer } = send(name, args)
  return { id: seed, answer }
}

/** Calls a method whose calls are not stored, because they only matter while this page waits for the answer. */
export const ask = async <N extends FleetingName, G extends unknown[]>(name: N, ...args: Exactly<G, Input<N>>) =>
  (await callAtOnce(page, name, args)) as Answer<N>

/**
 * Like `ask`, for what a person agrees to at this moment, such as a payment. Without a connection it is refused at
 * once, so that it does not happen later, when nobody expects it any more.
 */
export async function askNow<N extends FleetingName, G extends unknown[]>(
  name: N, ...args: Exactly<G, Input<N>>
): Promise<Answer<N>> {
  if (!online.value) throw new CallError('Sin conexión. Inténtalo otra vez en cuanto vuelva.')
  const stop = watch(online, () => toast('Sin conexión. En cuanto vuelva te diremos si se ha hecho.'), { once: true })
  return (callAtOnce(page, name, args) as Promise<Answer<N>>).finally(stop)
}

/** Like `call`, with a spinner that blocks the page. */
export const busyCall = <N extends KeptName, G extends unknown[]>(name: N, ...args: Exactly<G, Input<N>>) =>
  busy(answerOrLater(name, args) as Promise<Answer<N> | undefined>)

/** Like `ask`, with a spinner. An equal call that is still pending is reused, so that pressing again pays only once. */
export function busyAsk<N extends FleetingName, G extends unknown[]>(
  name: N, ...args: Exactly<G, Input<N>>
): Promise<Answer<N>> {
  const key = JSON.stringify([name, args])
  const asked = (asking.get(key) ?? callAtOnce(page, name, args)) as Promise<Answer<N>>
  asking.set(key, asked)
  const forget = () => void asking.delete(key)
  asked.then(forget, forget)
  return busy(asked)
}
const asking = new Map<string, Promise<unknown>>()

async function answerOrLater(name: string, args: readonly unknown[]): Promise<unknown> {
  const { kept, stored, answer } = send(name, args)
  if (!kept || !await isSlow(kept, answer) || !await stored) return answer
  answer.catch((error: unknown) => tellRefusal(kept.from, error))
  return undefined
}

interface Sent {
  seed: string
  answer: Promise<unknown>
  kept?: KeptCall
  /** False if the device could not store the call. */
  stored?: Promise<boolean>
}

function send(name: string, args: readonly unknown[]): Sent {
  const accountId = currentLogin()?.accountId
  const made = newCall(name, args)
  const { seed } = made
  if (!accountId) return { seed, answer: carryThrough(page, made) }
  const kept: KeptCall = { ...made, accountId, tab: ownTab(), from: currentOrigin(seed) }
  const stored = keepCall(kept)
  return { seed, kept, stored, answer: carryThrough({ ...page, outbox }, kept) }
}

async function isSlow(call: KeptCall, answer: Promise<unknown>): Promise<boolean> {
  const isLate = await takesTime(answer)
  if (isLate && isUnderWay(call.seed)) countLate(call)
  return isLate
}

/** True if the answer takes longer than `patience`, or if there is no connection. */
export async function takesTime(answer: Promise<unknown>): Promise<boolean> {
  let stop = () => {}
  const isLate = await new Promise<boolean>((resolve) => {
    answer.then(() => resolve(false), () => resolve(false))
    const timer = setTimeout(resolve, patience, true)
    const stopWatching = watch(online, (isOnline) => isOnline || resolve(true), { immediate: true })
    stop = () => {
      clearTimeout(timer)
      stopWatching()
    }
  })
  stop()
  return isLate
}

/** Shows that a call was refused after its screen had gone on, and returns the content to its form. */
export async function tellRefusal(from: KeptCall['from'], error: unknown): Promise<void> {
  const reason = reasonOf(error)
  const isBack = from && 'draft' in from && await giveBack(from, reason, kindOf(error))
  const place = isRecordGone(kindOf(error)) ? 'te espera al crear otro elemento' : 'está de nuevo en su sitio'
  const where = isBack ? ` Lo que escribiste ${place}.` : ''
  const what = from?.what ?? 'un cambio'
  const news = reason === outcomeUnknown
    ? `No sabemos si hemos podido guardar ${what}. Compruébalo antes de repetirlo.`
    : `No hemos podido guardar ${what}: ${reason}`
  // Not an error: those disappear with the next success.
  toast(news + where, { kind: 'warning' })
}

/** Sends the calls that earlier pages have left on the device, or only those of `tab`, and waits for all answers. */
export async function sendLeftCalls(tab?: string): Promise<void> {
  const accountId = currentLogin()?.accountId
  if (!accountId) return
  const answers: Promise<unknown>[] = []
  for (const left of await leftCalls(accountId)) {
    const { pages = 0 } = left
    if (isUnderWay(left.seed) || (tab && (left.tab !== tab || pages >= mostTabs))) continue
    if (pages >= mostPages) {
      void dropCall(left.seed)
      void tellRefusal(left.from, { reason: outcomeUnknown })
      continue
    }
    const answer = carryThrough({ ...page, outbox }, left, true)
    answers.push(answer.catch((error: unknown) => tellRefusal(left.from, error)))
    void isSlow(left, answer)
  }
  await Promise.all(answers)
}
onTabGone(sendLeftCalls)
