import { eventTypes } from '../calendar/eventTypes'

const lookOf = (type: keyof typeof eventTypes) => ({ icon: eventTypes[type].icon, color: eventTypes[type].color })

/** The sections of `TaskSections` that both a calendar and a program have. */
export const taskKinds = [
  { name: 'workout', title: 'Workout', ...lookOf('workout') },
  { name: 'cardio', title: 'Cardio', ...lookOf('cardio') },
  { name: 'checks', title: 'Registrar evolución', ...lookOf('bodyStats') },
  { name: 'session', title: 'Sesión presencial / online', ...lookOf('liveSession') },
] as const
