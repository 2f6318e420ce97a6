import { between } from '@/both/platform/selector'
import type { CalEvent } from '@/collections/calEvents'
import type { Compliance } from '@/collections/people'
import { type Instant, now } from '@/collections/types'
import type { Services } from '@/server/platform/services'
import type { TransactionContext } from '@/server/platform/transaction'

const hours = (count: number) => count * 3_600_000

/**
 * Milliseconds. A task is dated at midnight in the time zone of the trainer who has planned it. In any zone, the last
 * 24 hours contain exactly today's tasks, apart from one hour when the clocks change.
 */
const spans = { day: hours(24), week: hours(7 * 24), month: hours(30 * 24) }

const before = (at: Instant, span: number): Instant => new Date(Date.parse(at) - span).toISOString()

/**
 * Returns the percentage of planned tasks that are completed: of today, of the last 7 days and of the last 30. The last
 * two count a task of today only once it is completed, since a client with a new plan has missed nothing yet.
 */
export function complianceOf(tasks: Pick<CalEvent, 'type' | 'date' | 'completed'>[], at: Instant): Compliance {
  const today = before(at, spans.day)
  // Live sessions count only if they are completed, because most participants log nothing.
  const counted = tasks.filter(({ type, completed }) => completed || type !== 'liveSession')
  // While a task of today is open, the longer spans begin a day earlier: the same weekday before takes its place.
  const isOpen = counted.some(({ date, completed }) => !completed && date > today && date <= at)
  const percentage = (span: number) => {
    const since = before(at, isOpen && span !== spans.day ? span + spans.day : span)
    const due = counted.filter(({ date, completed }) =>
      date > since && date <= at && (completed || span === spans.day || date <= today))
    return due.length ? Math.round((100 * due.filter(({ completed }) => completed).length) / due.length) : 100
  }
  return { day: percentage(spans.day), week: percentage(spans.week), month: percentage(spans.month) }
}

/** Events that are read for one client: several times what anybody plans. Everybody else waits meanwhile. */
const mostInMonth = 5000

export async function recalculateComplianceClient({ db }: Pick<Services, 'db'>, clientId: string): Promise<void> {
  const at = now()
  const ofMonth = { clientId, date: between(before(at, spans.month + spans.day), before(at, -1)) }
  const events = await db.calEvents.some(ofMonth, mostInMonth, ['type', 'date', 'completed', 'removed'])
  // Activities that clients add themselves were never planned.
  const tasks = events.filter(({ type, removed }) => !removed && type !== 'registerActivity')
  await db.clients.update(clientId, ({ subscriptionData }) => {
    subscriptionData.compliance = { ...subscriptionData.compliance, ...complianceOf(tasks, at) }
  })
}

/** Recalculates the compliance of clients whose tasks have changed, after the commit. */
export function reviewCompliance(context: TransactionContext, clientIds: string[]): void {
  for (const clientId of new Set(clientIds)) context.afterCommit(() => recalculateComplianceClient(context, clientId))
}
