const checks = [
  { type: 'bodyStats', title: 'Métricas personales' },
  { type: 'bodyPhoto', title: 'Fotos de progreso' },
] as const

/** The records that a client is asked for: metrics, photos, or both. */
export type Checks = Record<(typeof checks)[number]['type'], boolean>

export const tickedOf = (ticked: Checks) => checks.filter(({ type }) => ticked[type])
