export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** Prints a figure as `name: value`. */
export const tell = (name: string, value: number, unit = '') =>
  console.log(`${name}: ${value.toFixed(Math.abs(value) < 10 ? 2 : 0)}${unit}`)
