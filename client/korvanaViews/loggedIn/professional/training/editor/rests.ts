/** Seconds. The rests that a trainer can choose from. */
const short = [0, 10, 15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 90, 120, 180, 240, 300]
const long = [...short, 480, 540, 600, 1680, 1800, 2700]

const labelOf = (seconds: number) => (seconds >= 120 && seconds % 60 === 0 ? `${seconds / 60} min` : `${seconds} sec`)

/** Returns the options for a rest. The stored one is always among them, or the list would show a wrong rest. */
export const restChoices = (stored: string, isLong: boolean): { value: string; label: string }[] =>
  [...new Set([...(isLong ? long : short).map(String), String(stored)])]
    .sort((one, other) => Number(one) - Number(other))
    .map((value) => ({ value, label: labelOf(Number(value)) }))
