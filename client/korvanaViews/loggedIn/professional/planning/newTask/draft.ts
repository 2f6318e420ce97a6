import { noRepetition, type Repetition } from '@/client/korvanaViews/common/tasks/repetition'
import { newSession } from '@/client/korvanaViews/common/tasks/session'
import { newTask, type TaskDraft } from '@/client/korvanaViews/common/tasks/taskDraft'
import type { SectionName } from './sections'

/** The new-task dialog while it is filled in. */
export interface ClientTask extends TaskDraft<SectionName> {
  /** "YYYY-MM-DD". */
  day: string
  repetition: Repetition
  programId?: string
}

/** The next task is often much like the last. */
export const taskOn = (day: string, last: TaskDraft<SectionName> = newTask()): ClientTask => ({
  ...last, day,
  session: last.section === 'session' ? newSession() : last.session,
  repetition: noRepetition(), workoutId: undefined, programId: undefined,
})
