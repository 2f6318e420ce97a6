const RED = '#e86666'
const ORANGE = '#f79740'
const GREEN = '#8DD99B'

const EFFORTS = new Map([[5, ORANGE], [6, ORANGE], [7, GREEN], [8, GREEN], [9, ORANGE], [10, RED]])

const COLORS = {
  rpe: (effort: number) => effort < 5 ? RED : EFFORTS.get(effort),
  compliance: (percent: number) => percent < 50 ? RED : percent < 75 ? ORANGE : GREEN,
}

/** The colour of a workout's effort (1 to 10) or of its compliance in percent; none without a number. */
export function colorCompliance(number: number | string | null | undefined, type: keyof typeof COLORS) {
  const value = Number(number ?? NaN)
  return Number.isNaN(value) ? undefined : COLORS[type](value)
}
