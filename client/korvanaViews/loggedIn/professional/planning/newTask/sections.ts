import { taskKinds } from '@/client/korvanaViews/common/tasks/kinds'

export const sections = [
  ...taskKinds,
  { name: 'program', title: 'Asignar programa', icon: 'calendar-days', color: 'var(--brand-ink)' },
  { name: 'message', title: 'Mensaje programado', icon: 'comment-dots', color: 'var(--muted)' },
] as const

export type SectionName = (typeof sections)[number]['name']
