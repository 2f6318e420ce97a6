import { shallowRef } from 'vue'
import { editTaskWorkout } from '@/client/korvanaViews/loggedIn/professional/training/shared/workoutEditor'
import { alertTimed, confirm } from '@/client/platform/dialogs/alerts'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { Program, ProgramTask, ProgramWeek } from '@/collections/programs'
import { workoutTask } from '../tasks'
import { withChangedTask, withCopyOf, withNewWeek, withoutTask, withoutWeek, withTasks } from '../weeks'

interface Opened {
  /** The program's id, or "new" until it is stored. */
  id: string
  draft: Program['program']
}

/** The program in the editor. Its dialogs change it, too. */
export const currentProgram = shallowRef<Opened>()

/** The number of the day that the task dialog adds to. */
export const dayToProgram = shallowRef<number>()

function change(changed: (weeks: ProgramWeek[]) => ProgramWeek[]): void {
  const draft = currentProgram.value?.draft
  if (draft) draft.weeks = changed(draft.weeks)
}

export const addWeek = (): void => change(withNewWeek)

export function copyWeek(week: ProgramWeek): void {
  change((weeks) => withCopyOf(weeks, week))
  const count = currentProgram.value?.draft.weeks.length
  void alertTimed({ title: '¡Genial!', text: `Semana duplicada como "semana ${count}"` })
}

export async function removeWeek({ weekNumber }: ProgramWeek): Promise<void> {
  const text = 'Se perderá la semana en el programa'
  if (!await confirm({ text, cancelText: 'Atrás', confirmText: 'Eliminar', danger: true })) return
  change((weeks) => withoutWeek(weeks, weekNumber))
}

export function askForTask(dayNumber: number): Promise<void> {
  dayToProgram.value = dayNumber
  return openDialog('newTaskModalProgam')
}

export const addTasks = (dayNumber: number, tasks: ProgramTask[]): void =>
  change((weeks) => withTasks(weeks, dayNumber, tasks))

export const removeTask = ({ id }: ProgramTask): void => change((weeks) => withoutTask(weeks, id))

/**
 * Edits the workout of a task. If the trainer saves it as a new one of the library, it becomes a task beside the old
 * one. The draft's key contains the program's id, because a copy of a program has the same task ids.
 */
export async function editWorkout(task: ProgramTask & { type: 'workout' }, dayNumber: number): Promise<void> {
  const written = await editTaskWorkout(`${task.id} of program ${currentProgram.value?.id}`, task.workout)
  if (written?.isNewInLibrary) addTasks(dayNumber, [workoutTask(written.workout)])
  else if (written) change((weeks) => withChangedTask(weeks, workoutTask(written.workout, task.id)))
}
