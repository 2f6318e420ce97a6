/** The unit of a metric is one of a list, or another that is typed. */
export interface UnitDraft {
  unit: string
  newUnit: string
}

/** Steps and calories are counted by the thousand; what is weighed or measured has decimals. */
export const isCounted = (unit: string): boolean => /^(ud|pasos|k?cal|€)/i.test(unit)

export const otherUnit = 'Otro'

export const unitOf = ({ unit, newUnit }: UnitDraft): string => (unit === otherUnit ? newUnit.trim() : unit)
