/** Returns a helper that gives the Spanish label of a stored code, or undefined for an unknown code. */
export function labelOf(labels: Record<string, string>) {
  const known = new Map(Object.entries(labels))
  return (code: string | null | undefined) => known.get(code ?? '')
}

export const typeString = labelOf({
  specific: 'Alimento específico',
  generic: 'Alimento genérico',
  supplement: 'Suplemento',
})

export const genderStringHelper = labelOf({
  male: 'Masculino',
  man: 'Masculino',
  female: 'Femenino',
  woman: 'Femenino',
})

export const modeStringHelper = labelOf({
  presential: 'Presencial',
  hybrid: 'Mixto (Presencial y Online)',
  remote: 'Online',
})

export const getSessionTypeString = labelOf({
  face2face: 'Presencial',
  online: 'Online',
})

export const capitalize = (text: string | null | undefined) =>
  text ? text.charAt(0).toUpperCase() + text.slice(1) : undefined

/** Returns how much is missing to a goal, always with a sign: -5, +0, +4.88. Undefined if one of the two is missing. */
export function gap(current: number | string | undefined, goal: number | string | undefined) {
  const difference = Math.round((parseFloat(`${goal}`) - parseFloat(`${current}`)) * 100) / 100
  if (Number.isNaN(difference)) return undefined
  return difference < 0 ? difference : `+${difference}`
}
