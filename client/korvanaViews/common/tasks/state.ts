import { declareState, temporary } from '@/client/platform/state'

/** The trainer's last searches in the library while planning, for a calendar or for a program. */
export const taskState = declareState({
  searchWorkout: temporary<string>(),
  searchProgram: temporary<string>(),
})
