/** The unit of a metric is one of a list, or another that is typed. */
export interface UnitDraft {
  unit: string
  newUnit: string
}

export const otherUnit = 'Otro'

export const unitOf = ({ unit, newUnit }: UnitDraft): string => (unit === otherUnit ? newUnit.trim() : unit)
