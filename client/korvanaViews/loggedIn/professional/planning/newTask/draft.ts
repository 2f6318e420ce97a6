import { noRepetition, type Repetition } from '@/client/korvanaViews/common/tasks/repetition'
import { newSession } from '@/client/korvanaViews/common/tasks/session'
import { newTask, type TaskDraft } from '@/client/korvanaViews/common/tasks/taskDraft'
import type { SectionName } from './sections'

/** The values of the form for a new task. */
export interface ClientTask extends TaskDraft<SectionName> {
  /** "YYYY-MM-DD". */
  day: string
  repetition: Repetition
  programId?: string
}

/** Returns the initial values for a day. Most are those of the last task, because the next one is often similar. */
export const taskOn = (day: string, last: TaskDraft<SectionName> = newTask()): ClientTask => ({
  ...last, day,
  session: last.section === 'session' ? newSession() : last.session,
  repetition: noRepetition(), workoutId: undefined, programId: undefined,
})
