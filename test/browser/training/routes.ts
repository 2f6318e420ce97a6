import type { Ways } from '../walk/ways'

export default {
  libraryWorkoutsView: { params: { workoutId: 'new' } },
} satisfies Ways
