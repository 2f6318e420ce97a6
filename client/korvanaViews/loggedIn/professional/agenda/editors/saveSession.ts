import { sessionParts } from '@/both/agenda/parts'
import { ownTimeZone } from '@/both/agenda/times'
import { changesOf } from '@/both/platform/edits'
import { tellUnmailed } from '@/client/korvanaViews/common/people/unmailed'
import { repetitionsOf } from '@/client/korvanaViews/common/tasks/repetition'
import { outlineOf } from '@/client/korvanaViews/common/tasks/session'
import { busyCall } from '@/client/platform/connection/calls'
import type { LiveSession } from '@/collections/sessions'
import { type SessionPlan, sessionPlanOf, timesOf } from './drafts'

const sessionOf = (plan: SessionPlan, edited?: LiveSession) => ({
  ...outlineOf(plan),
  ...timesOf(plan, edited),
  timeZone: ownTimeZone(),
  public: plan.bookable === 'true',
  tags: plan.bookable === 'trueTag' ? plan.tags : 'public' as const,
  // The form does not validate this field while it is hidden.
  limit: /^\d{1,6}$/.test(String(plan.limit)) ? String(plan.limit) : '',
})

/** Returns the fields to save. Others are left out, as a colleague may have changed them without this page knowing. */
function changedFields(session: ReturnType<typeof sessionOf>, before: ReturnType<typeof sessionOf>) {
  const changes = changesOf(session, before)
  return sessionParts.filter((part) => part.some((field) => field in changes)).flat()
}

/**
 * Changes the opened session, or creates a new one with all its repetitions, in one atomic call. Changes by others
 * since the editor had `begun` are not overwritten.
 */
export async function saveSession(
  plan: SessionPlan, edited: LiveSession | undefined, begun: SessionPlan | null,
): Promise<void> {
  const session = sessionOf(plan, edited)
  const outline = [
    session.title, session.details, session.date, session.duration, session.timeZone, plan.selectedClients,
    session.joinURL, session.sessionType, session.source, session.public, session.limit,
  ] as const
  if (edited) {
    const before = begun ?? sessionPlanOf(edited)
    const was = sessionOf(before, edited)
    await busyCall('editMeeting', session.tags, session.day, edited._id, ...outline, {
      opened: before.selectedClients,
      changed: changedFields(session, was),
      known: begun && was,
      owner: plan.owner === before.owner ? undefined : plan.owner,
    })
  } else {
    await busyCall('createMeeting', session.tags, session.day, ...outline, repetitionsOf(plan, plan.repetition))
  }
  const former = edited?.participants ?? []
  const isNews = !!edited && (edited.date !== session.date || edited.sessionType !== session.sessionType)
  tellUnmailed([...new Set([...former, ...plan.selectedClients])].filter((clientId) =>
    isNews || former.includes(clientId) !== plan.selectedClients.includes(clientId)))
}
