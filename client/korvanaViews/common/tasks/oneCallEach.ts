import { CallError } from '@/client/platform/connection/serverConnection'
import { busy } from '@/client/platform/dialogs/busy'
import { reasonOf } from '@/client/platform/reason'

/**
 * Sends one call for each date or task, where the server does not take them in a single one. All are sent at once. If
 * any fails, this throws an error after the last answer, which says how many were saved.
 */
export async function oneCallEach<Item>(items: readonly Item[], send: (item: Item) => Promise<unknown>): Promise<void> {
  const answers = await busy(Promise.allSettled(items.map(send)))
  const failures = answers.filter((answer) => answer.status === 'rejected')
  if (!failures[0]) return
  const saved = items.length - failures.length
  if (!saved) throw failures[0].reason
  const tally = `Solo se ${saved === 1 ? 'ha' : 'han'} guardado ${saved} de ${items.length}.`
  throw new CallError(`${tally} ${reasonOf(failures[0].reason)}`)
}
