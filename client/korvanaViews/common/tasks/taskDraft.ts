import { type CardioDraft, newCardio } from './cardio'
import type { Checks } from './checks'
import { enteredOf, newSession, type SessionDraft } from './session'

/** The values of a dialog for new tasks. Only those of the open section become a task. */
export interface TaskDraft<Section> {
  section?: Section
  workoutId?: string
  cardio: CardioDraft
  checks: Checks
  session: SessionDraft
}

export const newTask = <Section>(session = newSession()): TaskDraft<Section> =>
  ({ cardio: newCardio(), checks: { bodyStats: true, bodyPhoto: true }, session })

/** Returns what a person has entered. Opening a section does not count. */
export const enteredOfTask = <Task extends TaskDraft<unknown>>(task: Task): Task =>
  ({ ...task, section: undefined, session: enteredOf(task.session) })
