import { declareState, temporary } from '@/client/platform/state'

/** What the trainer last looked for in his library while planning, be it for a calendar or for a program. */
export const taskState = declareState({
  searchWorkout: temporary<string>(),
  searchProgram: temporary<string>(),
})
