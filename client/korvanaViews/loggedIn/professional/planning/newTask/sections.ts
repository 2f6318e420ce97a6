import { eventTypes } from '@/client/korvanaViews/common/calendar/eventTypes'

const lookOf = (type: keyof typeof eventTypes) => ({ icon: eventTypes[type].icon, color: eventTypes[type].color })

export const sections = [
  { name: 'workout', title: 'Workout', ...lookOf('workout') },
  { name: 'cardio', title: 'Cardio', ...lookOf('cardio') },
  { name: 'checks', title: 'Registrar evolución', ...lookOf('bodyStats') },
  { name: 'session', title: 'Sesión presencial / online', ...lookOf('liveSession') },
  { name: 'program', title: 'Asignar programa', icon: 'calendar-days', color: 'var(--brand-ink)' },
  { name: 'message', title: 'Mensaje programado', icon: 'comment-dots', color: 'var(--muted)' },
] as const

export type SectionName = (typeof sections)[number]['name']
