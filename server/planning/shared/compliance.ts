import { between } from '@/both/platform/selector'
import type { CalEvent } from '@/collections/calEvents'
import type { Compliance } from '@/collections/people'
import { type Instant, now } from '@/collections/types'
import type { Services } from '@/server/platform/services'
import type { TransactionContext } from '@/server/platform/transaction'

const hours = (count: number) => count * 3_600_000

/**
 * A task is dated at the midnight of whoever planned it. Whichever his time zone is, the last 24 hours hold today's and
 * no other, but for an hour where the clocks have changed.
 */
const spans = { day: hours(24), week: hours(7 * 24), month: hours(30 * 24) }

const before = (at: Instant, span: number): Instant => new Date(Date.parse(at) - span).toISOString()

/**
 * The percentage of the planned tasks that are completed: of today, of the last 7 days and of the last 30. The longer
 * two take a task of today only once it is done: whoever gets a plan this morning has missed nothing yet.
 */
export function complianceOf(tasks: Pick<CalEvent, 'type' | 'date' | 'completed'>[], at: Instant): Compliance {
  const today = before(at, spans.day)
  // Most who come to a live session log nothing of it.
  const counted = tasks.filter(({ type, completed }) => completed || type !== 'liveSession')
  // Where one of today is still to come, the same weekday of before takes its place.
  const isOpen = counted.some(({ date, completed }) => !completed && date > today && date <= at)
  const percentage = (span: number) => {
    const since = before(at, isOpen && span !== spans.day ? span + spans.day : span)
    const due = counted.filter(({ date, completed }) =>
      date > since && date <= at && (completed || span === spans.day || date <= today))
    return due.length ? Math.round((100 * due.filter(({ completed }) => completed).length) / due.length) : 100
  }
  return { day: percentage(spans.day), week: percentage(spans.week), month: percentage(spans.month) }
}

/** Several times what anybody plans. Everybody else waits while they are read. */
const mostInMonth = 5000

export async function recalculateComplianceClient({ db }: Pick<Services, 'db'>, clientId: string): Promise<void> {
  const at = now()
  const ofMonth = { clientId, date: between(before(at, spans.month + spans.day), before(at, -1)) }
  const events = await db.calEvents.some(ofMonth, mostInMonth, ['type', 'date', 'completed', 'removed'])
  // What clients do unasked was never planned.
  const tasks = events.filter(({ type, removed }) => !removed && type !== 'registerActivity')
  await db.clients.update(clientId, ({ subscriptionData }) => {
    subscriptionData.compliance = { ...subscriptionData.compliance, ...complianceOf(tasks, at) }
  })
}

/** The tasks of these clients have changed: their figures follow once that is stored. */
export function reviewCompliance(context: TransactionContext, clientIds: string[]): void {
  for (const clientId of new Set(clientIds)) context.afterCommit(() => recalculateComplianceClient(context, clientId))
}
