import type { z } from 'zod'
import type { Trainee, Trainer } from '@/both/platform/caller'
import type { MutationContext, ServerOperations } from '@/both/platform/mutation'
import type { CallMarks } from '@/both/platform/protocol'
import { type Callers, method, type Output } from './declare'
import type { TransactionContext } from './transaction'

/** Declares methods that are mutations. They also run on the page, as an optimistic update. */

const shared =
  <W extends 'trainer' | 'member' | 'client'>(who: W) =>
    <const A extends readonly z.ZodType[], R>(
      args: A,
      mutation: (context: MutationContext<Callers[W]>, ...args: Output<A>) => Promise<R>,
      options?: { unordered?: boolean; long?: boolean },
    ) =>
      method(who, args, (context, ...given) => runMutation(context, mutation, ...given), options)

export const trainerMutation = shared('trainer')
export const memberMutation = shared('member')
export const clientMutation = shared('client')

/** Runs a mutation on the database. What it leaves to the server runs after the commit, and may fail separately. */
export function runMutation<C extends Trainer | Trainee, Args extends unknown[], Result>(
  context: TransactionContext & Pick<MutationContext<C>, 'caller'> & CallMarks,
  mutation: (context: MutationContext<C>, ...args: Args) => Promise<Result>,
  ...args: Args
): Promise<Result> {
  const { db, caller, newId, version, at, operations, afterCommit, afterAnswer } = context
  const server: ServerOperations = {
    NtfGeneric: (...given) => afterAnswer(() => operations.NtfGeneric(context, ...given)),
    recalculateComplianceClient: (...given) =>
      afterCommit(() => operations.recalculateComplianceClient(context, ...given)),
    insertRecentTask: (...given) => afterCommit(() => operations.insertRecentTask(context, ...given)),
  }
  return mutation({ db, caller, newId, version, at, server }, ...args)
}
