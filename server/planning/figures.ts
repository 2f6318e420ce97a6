import { Refusal } from '@/both/platform/caller'

const figure = /^\s*(\d+([.,]\d*)?|[.,]\d+)?\s*$/

/** Refuses a result with a figure that is not a number. Valid ones are stored as they were typed, and may be empty. */
export function expectFigures(time: string[], distance = '', calories = ''): void {
  if (!time.every((part) => figure.test(part))) throw new Refusal('Escribe la duración solo con números.')
  if (!figure.test(distance)) throw new Refusal('Escribe la distancia solo con números.')
  if (!figure.test(calories)) throw new Refusal('Escribe las calorías solo con números.')
}
