/** The unit of a metric in its form: one of the list, or `otherUnit` with a typed one. */
export interface UnitDraft {
  unit: string
  newUnit: string
}

/** True for units such as steps and calories, where "10.000" means ten thousand. Weights and lengths have decimals. */
export const usesThousands = (unit: string): boolean => /^(ud|pasos|k?cal|€)/i.test(unit)

export const otherUnit = 'Otro'

export const unitOf = ({ unit, newUnit }: UnitDraft): string => (unit === otherUnit ? newUnit.trim() : unit)
