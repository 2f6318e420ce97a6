import { ownTimeZone } from '@/both/agenda/times'
import { type Repetition, repetitionsOf } from '@/client/korvanaViews/common/tasks/repetition'
import { outlineOf } from '@/client/korvanaViews/common/tasks/session'
import { busyCall } from '@/client/platform/line/calls'
import type { LiveSession } from '@/collections/sessions'
import { type SessionPlan, timesOf } from './drafts'

/** Changes the session that was opened, or makes a new one with all its repetitions: whole or not at all. */
export function saveSession(plan: SessionPlan, repetition: Repetition, edited?: LiveSession): Promise<unknown> {
  const { title, details, duration, joinURL, sessionType, source } = outlineOf(plan)
  const { day, date } = timesOf(plan, edited)
  const tags = plan.bookable === 'trueTag' ? plan.tags : 'public'
  // While its field is out of sight nobody checks it.
  const limit = /^\d{1,6}$/.test(String(plan.limit)) ? String(plan.limit) : ''
  const outline = [
    title, details, date, duration, ownTimeZone(), plan.selectedClients, joinURL, sessionType, source,
    plan.bookable === 'true', limit,
  ] as const
  return edited
    ? busyCall('editMeeting', tags, day, edited._id, ...outline, edited.participants)
    : busyCall('createMeeting', tags, day, ...outline, repetitionsOf(plan, repetition))
}
