import type { Methods } from '@/server/declarations'
import type { Method } from '@/server/platform/declare'
import { busy } from '../dialogs/busy'
import { cache, connection, currentLogin } from './page'
import { callAtOnce } from './provisional'

export type MethodName = keyof Methods
export type Input<N extends MethodName> = Methods[N] extends Method<infer I, unknown> ? I : never
type Answer<N extends MethodName> = Methods[N] extends Method<readonly unknown[], infer R> ? R : never

const page = { cache, connection, login: currentLogin }

/** Calls a method of the server. A failure is a `CallError`, whose `reason` can be shown. */
export const call = async <N extends MethodName>(name: N, ...args: Input<N>): Promise<Answer<N>> =>
  (await callAtOnce(page, name, args)) as Answer<N>

/** The same, while the page is blocked by its spinner. */
export const busyCall = <N extends MethodName>(name: N, ...args: Input<N>): Promise<Answer<N>> =>
  busy(call(name, ...args))
