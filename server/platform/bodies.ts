import type { z } from 'zod'
import type { Trainee, Trainer } from '@/both/platform/caller'
import type { Body, ServerOperations } from '@/both/platform/mutation'
import { method } from './declare'
import type { Whole } from './transaction'

/** The methods whose bodies also run at once on the page. */

interface Callers {
  trainer: Trainer
  /** A trainer or a client. */
  member: Trainer | Trainee
}
type Output<A extends readonly z.ZodType[]> = { [I in keyof A]: z.output<A[I]> }

const shared =
  <W extends keyof Callers>(who: W) =>
    <const A extends readonly z.ZodType[], R>(
      args: A,
      body: (body: Body<Callers[W]>, ...args: Output<A>) => Promise<R>,
      options?: { unordered?: boolean; long?: boolean },
    ) =>
      method(who, args, (context, ...given) => runBody(context, body, ...given), options)

export const forTrainers = shared('trainer')
export const forMembers = shared('member')

/** Runs the body of a shared method. What it leaves to the server follows the commit, and may fail by itself. */
export function runBody<C extends Trainer | Trainee, Args extends unknown[], Result>(
  context: Whole & Pick<Body<C>, 'caller' | 'newId'>,
  body: (body: Body<C>, ...args: Args) => Promise<Result>,
  ...args: Args
): Promise<Result> {
  const { db, caller, newId, operations, afterCommit } = context
  const server: ServerOperations = {
    NtfGeneric: (...given) => afterCommit(() => operations.NtfGeneric(context, ...given)),
    recalculateComplianceClient: (...given) =>
      afterCommit(() => operations.recalculateComplianceClient(context, ...given)),
    insertRecentTask: (...given) => afterCommit(() => operations.insertRecentTask(context, ...given)),
  }
  return body({ db, caller, newId, server }, ...args)
}
