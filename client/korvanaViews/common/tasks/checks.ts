const checks = [
  { type: 'bodyStats', title: 'Métricas personales' },
  { type: 'bodyPhoto', title: 'Fotos de progreso' },
] as const

/** Which of the client's own records are asked for. */
export type Checks = Record<(typeof checks)[number]['type'], boolean>

export const tickedOf = (ticked: Checks) => checks.filter(({ type }) => ticked[type])
