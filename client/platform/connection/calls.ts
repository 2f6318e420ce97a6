import { watch } from 'vue'
import { outcomeUnknown } from '@/both/platform/protocol'
import type { Methods } from '@/server/declarations'
import type { Method } from '@/server/platform/declare'
import { onTabGone, ownTab } from '../device/tabs'
import { busy } from '../dialogs/busy'
import { toast } from '../dialogs/toasts'
import { giveBack, isForGone } from '../drafts/kept'
import { kindOf, reasonOf } from '../reason'
import { online } from './online'
import { callAtOnce, carryThrough, isUnderWay, newCall } from './optimistic'
import { countLate, currentOrigin, dropCall, keepCall, type KeptCall, leftCalls, outbox } from './outbox'
import { cache, connection, currentLogin } from './page'
import { CallError } from './serverConnection'

export type MethodName = keyof Methods
export type Input<N extends MethodName> = Methods[N] extends Method<infer I, unknown> ? I : never
type Answer<N extends MethodName> = Methods[N] extends Method<readonly unknown[], infer R> ? R : never

/** The keys of any of several shapes, and what they hold there. */
type Named<W> = W extends unknown ? keyof W : never
type At<W, K> = W extends unknown ? (K extends keyof W ? W[K] : never) : never
/** A field that no shape names may not be there: the server would drop it in silence. */
type Known<G, W> = unknown extends W ? G
  : G extends object ? { [K in keyof G]: K extends Named<W> ? Known<G[K], At<W, K>> : never } : G
/** What is given to a method. `W` alone would let through what comes with a spread, and `G` alone widens literals. */
type Exactly<G, W> = W & G & Known<G, W>

/** What nobody is signed in for has no owner on the device. */
type NeverKept = { anew: boolean } | { fleeting: boolean } | { who: 'anyone' | 'account' }
type FleetingName = { [N in MethodName]: Methods[N] extends NeverKept ? N : never }[MethodName]
type KeptName = Exclude<MethodName, FleetingName>

const page = { cache, connection, login: currentLogin }

/** From the press on it is safe, so nobody has to sit before it for longer. */
const patience = 2000
/** A call may be the very reason why a page ends. */
const mostPages = 10
/** One open tab goes on with it. Should that end too, the others are spared, and the next opening tries again. */
const mostTabs = 2

/**
 * Calls a method of the server. What it is to change stays on the device until the server has answered, whatever
 * happens to the page. A failure is a `CallError`, whose `reason` can be shown.
 *
 * Where the answer takes its time, or there is no connection, the screen goes on without one. What is refused after
 * that is told by itself, and its content lies where it was written (`sentFrom`). On a device that can keep nothing it
 * waits.
 */
export const call = <N extends KeptName, G extends unknown[]>(name: N, ...args: Exactly<G, Input<N>>) =>
  answerOrLater(name, args) as Promise<Answer<N> | undefined>

/** The same for a screen that can do nothing without the answer. */
export async function callForAnswer<N extends KeptName, G extends unknown[]>(
  name: N, ...args: Exactly<G, Input<N>>
): Promise<Answer<N>> {
  const { kept, answer } = send(name, args)
  if (kept) void isSlow(kept, answer)
  return (await answer) as Answer<N>
}

/**
 * The same for a screen that goes on with the new document's id, whatever becomes of the call: it is known at once.
 * Who follows the answer tells a refusal.
 */
export function callForId<N extends KeptName, G extends unknown[]>(
  name: N, ...args: Exactly<G, Input<N>>
): { id: string; answer: Promise<unknown> } {
  const { seed, answer } = send(name, args)
  return { id: seed, answer }
}

/** The same for what counts only while this page waits for it. */
export const ask = async <N extends FleetingName, G extends unknown[]>(name: N, ...args: Exactly<G, Input<N>>) =>
  (await callAtOnce(page, name, args)) as Answer<N>

/**
 * The same for what somebody agrees to at this moment. Without a connection it is refused, and not done later, when
 * nobody expects it any more, or never, as on a page that is closed meanwhile.
 */
export async function askNow<N extends FleetingName, G extends unknown[]>(
  name: N, ...args: Exactly<G, Input<N>>
): Promise<Answer<N>> {
  if (!online.value) throw new CallError('Sin conexión. Inténtalo otra vez en cuanto vuelva.')
  const stop = watch(online, () => toast('Sin conexión. En cuanto vuelva te diremos si se ha hecho.'), { once: true })
  return (callAtOnce(page, name, args) as Promise<Answer<N>>).finally(stop)
}

/** The same, while the page is blocked by its spinner. */
export const busyCall = <N extends KeptName, G extends unknown[]>(name: N, ...args: Exactly<G, Input<N>>) =>
  busy(answerOrLater(name, args) as Promise<Answer<N> | undefined>)

/** A page that has lost its connection is not blocked: whoever presses again meanwhile pays once all the same. */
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
  /** Whether the device has taken it. */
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

/** Whether the answer takes its time, or there is no connection to bring it. */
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

/** The screen that would have heard it is gone, or has gone on: what was entered lies in its form again. */
export async function tellRefusal(from: KeptCall['from'], error: unknown): Promise<void> {
  const reason = reasonOf(error)
  const isBack = from && 'draft' in from && await giveBack(from, reason, kindOf(error))
  const place = isForGone(kindOf(error)) ? 'te espera al crear otro elemento' : 'está de nuevo en su sitio'
  const where = isBack ? ` Lo que escribiste ${place}.` : ''
  const what = from?.what ?? 'un cambio'
  const news = reason === outcomeUnknown
    ? `No sabemos si hemos podido guardar ${what}. Compruébalo antes de repetirlo.`
    : `No hemos podido guardar ${what}: ${reason}`
  // An error would go as soon as anything else has gone well.
  toast(news + where, { kind: 'warning' })
}

/** Sends what earlier pages have left behind, or only what `tab` has. Settles when all of it has been answered. */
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
