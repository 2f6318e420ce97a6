import type { Methods } from '@/server/declarations'
import type { Method } from '@/server/platform/declare'
import { busy } from '../dialogs/busy'
import { toast } from '../dialogs/toasts'
import { giveBack } from '../drafts/kept'
import { reasonOf } from '../reason'
import { type KeptCall, leftCalls, outbox } from './outbox'
import { cache, connection, currentLogin } from './page'
import { callAgain, callAtOnce, isUnderWay } from './provisional'

export type MethodName = keyof Methods
export type Input<N extends MethodName> = Methods[N] extends Method<infer I, unknown> ? I : never
type Answer<N extends MethodName> = Methods[N] extends Method<readonly unknown[], infer R> ? R : never

/** What nobody is signed in for has no owner on the device. */
type NeverKept = { anew: boolean } | { fleeting: boolean } | { who: 'anyone' | 'account' }
type FleetingName = { [N in MethodName]: Methods[N] extends NeverKept ? N : never }[MethodName]
type KeptName = Exclude<MethodName, FleetingName>

const page = { cache, connection, login: currentLogin }

/**
 * Calls a method of the server. What it is to change stays on the device until the server has answered, whatever
 * happens to the page. A failure is a `CallError`, whose `reason` can be shown.
 */
export const call = async <N extends KeptName>(name: N, ...args: Input<N>): Promise<Answer<N>> =>
  (await callAtOnce({ ...page, outbox }, name, args)) as Answer<N>

/** The same for what counts only while this page waits for it. */
export const ask = async <N extends FleetingName>(name: N, ...args: Input<N>): Promise<Answer<N>> =>
  (await callAtOnce(page, name, args)) as Answer<N>

/** The same, while the page is blocked by its spinner. */
export const busyCall = <N extends KeptName>(name: N, ...args: Input<N>): Promise<Answer<N>> =>
  busy(call(name, ...args))

export const busyAsk = <N extends FleetingName>(name: N, ...args: Input<N>): Promise<Answer<N>> =>
  busy(ask(name, ...args))

/** Sends what an earlier page has left behind. */
export async function sendLeftCalls(): Promise<void> {
  const accountId = currentLogin()?.accountId
  if (!accountId) return
  for (const left of await leftCalls(accountId)) {
    if (isUnderWay(left.seed)) continue
    callAgain({ ...page, outbox }, left).catch((error: unknown) => tellRefusal(left, reasonOf(error)))
  }
}

/** The screen that would have heard it is gone: what was entered lies in its form again. */
async function tellRefusal({ from }: KeptCall, reason: string): Promise<void> {
  const isBack = from && await giveBack(from, reason)
  const where = isBack ? ' Lo que escribiste está de nuevo en su formulario.' : ''
  toast(`No se ha guardado ${from?.what ?? 'un cambio'}: ${reason}${where}`, { kind: 'error' })
}
