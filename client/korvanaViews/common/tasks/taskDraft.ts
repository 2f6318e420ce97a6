import { type CardioDraft, newCardio } from './cardio'
import type { Checks } from './checks'
import { enteredOf, newSession, type SessionDraft } from './session'

/** What a dialog for new tasks holds. Only what its open section says becomes a task. */
export interface TaskDraft<Section> {
  section?: Section
  workoutId?: string
  cardio: CardioDraft
  checks: Checks
  session: SessionDraft
}

export const newTask = <Section>(session = newSession()): TaskDraft<Section> =>
  ({ cardio: newCardio(), checks: { bodyStats: true, bodyPhoto: true }, session })

/** To unfold a section is to look at it. */
export const enteredOfTask = <Task extends TaskDraft<unknown>>(task: Task): Task =>
  ({ ...task, section: undefined, session: enteredOf(task.session) })
