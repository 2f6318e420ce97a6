/** The tags of the shared catalogue: what is trained, then with what. Like all tags of exercises, in small letters. */
export const catalogueTags = [
  'pierna', 'glúteo', 'pecho', 'espalda', 'hombro', 'bíceps', 'tríceps', 'core', 'cardio', 'movilidad',
  'peso corporal', 'mancuernas', 'barra', 'máquina', 'polea', 'banda elástica', 'kettlebell', 'suspensión', 'fitball',
  'cajón', 'comba',
] as const

/** Tags as they are stored and searched for. */
export const asTags = (typed: readonly string[]): string[] =>
  [...new Set(typed.map((tag) => tag.trim().toLocaleLowerCase('es')).filter(Boolean))]
