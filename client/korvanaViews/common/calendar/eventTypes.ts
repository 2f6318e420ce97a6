import type { CalEvent } from '@/collections/calEvents'

interface EventType {
  name: string
  /** The name of an icon, such as "dumbbell". */
  icon: string
  color: string
  /** Sorts the events of one day, highest first. */
  order: string
  /** The icon and the first word of its name say all. */
  isPlain?: true
}

/** How each type of a client's events is called and drawn. */
export const eventTypes: Record<CalEvent['type'], EventType> = {
  liveSession: { name: 'Sesión en directo', icon: 'video', color: '#6369D1', order: 'g' },
  bodyStats: { name: 'Métricas personales', icon: 'chart-line', color: '#61CDFF', order: 'f', isPlain: true },
  bodyPhoto: { name: 'Fotos de progreso', icon: 'camera', color: '#61CDFF', order: 'f', isPlain: true },
  workout: { name: 'Workout', icon: 'dumbbell', color: 'orange', order: 'b' },
  cardio: { name: 'Cardio', icon: 'person-running', color: '#FF3366', order: 'a' },
  registerActivity: { name: 'Actividad libre', icon: 'square-plus', color: '#4A4A4A', order: 'a' },
}
