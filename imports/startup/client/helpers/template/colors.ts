const RED = '#e86666'
const ORANGE = '#f79740'
const GREEN = '#8DD99B'

const EFFORTS = new Map([[5, ORANGE], [6, ORANGE], [7, GREEN], [8, GREEN], [9, ORANGE], [10, RED]])

/** Returns the level of a compliance in per cent, for screens with their own colours. */
export const complianceLevel = (percent: number) => percent < 50 ? 'low' : percent < 75 ? 'middle' : 'high'
const COMPLIANCES = { low: RED, middle: ORANGE, high: GREEN }

const COLORS = {
  rpe: (effort: number) => effort < 5 ? RED : EFFORTS.get(effort),
  compliance: (percent: number) => COMPLIANCES[complianceLevel(percent)],
}

/** Returns the colour of a workout's effort (1 to 10) or of its compliance in percent. Undefined without a number. */
export function colorCompliance(number: number | string | null | undefined, type: keyof typeof COLORS) {
  const value = Number(number ?? NaN)
  return Number.isNaN(value) ? undefined : COLORS[type](value)
}
