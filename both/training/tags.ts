/** The shared catalogue's tags: first what is trained, then with what. Tags of exercises have only small letters. */
export const catalogueTags = [
  'pierna', 'glúteo', 'pecho', 'espalda', 'hombro', 'bíceps', 'tríceps', 'core', 'cardio', 'movilidad',
  'peso corporal', 'mancuernas', 'barra', 'máquina', 'polea', 'banda elástica', 'kettlebell', 'suspensión', 'fitball',
  'cajón', 'comba',
] as const

/** Returns tags in the form in which they are stored and searched. */
export const asTags = (typed: readonly string[]): string[] =>
  [...new Set(typed.map((tag) => tag.trim().toLocaleLowerCase('es')).filter(Boolean))]
