import type { CalEvent } from '@/collections/calEvents'

interface EventType {
  name: string
  /** The name of an icon, such as "dumbbell". */
  icon: string
  color: string
  /** Sort key within a day, highest first. */
  order: string
  /** True if the icon and the first word of the name say enough on a phone. */
  isPlain?: true
}

/** The name and look of each type of event in a client's calendar. */
export const eventTypes: Record<CalEvent['type'], EventType> = {
  liveSession: { name: 'Sesión en directo', icon: 'video', color: '#6369D1', order: 'g' },
  bodyStats: { name: 'Métricas personales', icon: 'chart-line', color: '#61CDFF', order: 'f', isPlain: true },
  bodyPhoto: { name: 'Fotos de progreso', icon: 'camera', color: '#61CDFF', order: 'f', isPlain: true },
  workout: { name: 'Workout', icon: 'dumbbell', color: 'orange', order: 'b' },
  cardio: { name: 'Cardio', icon: 'person-running', color: '#FF3366', order: 'a' },
  registerActivity: { name: 'Actividad libre', icon: 'square-plus', color: '#4A4A4A', order: 'a' },
}
