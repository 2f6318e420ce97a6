import type { Page } from 'playwright-core'

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** Prints a figure as `name: value`. */
export const tell = (name: string, value: number, unit = '') =>
  console.log(`${name}: ${value.toFixed(Math.abs(value) < 10 ? 2 : 0)}${unit}`)

/** Waits until the page shows the element, and gives the milliseconds since its address was opened. */
export async function appearance(page: Page, selector: string): Promise<number> {
  const shown = await page.waitForFunction((wanted) => document.querySelector(wanted) && performance.now(), selector)
  return Number(await shown.jsonValue())
}
