import axe from 'axe-core'
import type { Page } from 'playwright-core'

declare global {
  interface Window {
    axe?: typeof axe
  }
}

/** Returns the flaws of the present screen, a line for each. The rules hold for all screens and dialogs. */
export async function flawsOf(page: Page): Promise<string[]> {
  return [...await page.evaluate(flawsOfLayout), ...await brokenRules(page)]
}

/** Runs in the page. Returns flaws in its layout. */
export function flawsOfLayout(): string[] {
  const flaws: string[] = []
  const shown = (selector: string) => [...document.querySelectorAll(selector)].filter((one) => one.checkVisibility())

  const headings = shown('h1').map(({ textContent }) => textContent.trim())
  if (headings.length !== 1) flaws.push(`${headings.length} h1 instead of one: ${headings.join(' | ')}`)

  // Safari on phones enlarges the page around a field with smaller letters, and leaves it so.
  const isSmall = (field: Element) => parseFloat(getComputedStyle(field).fontSize) < 16
  const written = shown('textarea, select, input:not([type=checkbox], [type=radio], [type=file], [type=color])')
  if (matchMedia('(pointer: coarse)').matches) {
    flaws.push(...written.filter(isSmall).map(({ id, className }) => `small letters in field ${id} (${className})`))
  }

  const { scrollWidth, clientWidth } = document.documentElement
  if (scrollWidth > clientWidth) {
    const sticksOut = (element: Element | null) => !!element && element.getBoundingClientRect().right > clientWidth + 1
    const outermost = shown('body *').filter((element) => sticksOut(element) && !sticksOut(element.parentElement))
    const names = outermost.slice(0, 5).map(({ localName, classList }) => [localName, ...classList].join('.'))
    flaws.push(`scrolls sideways by ${scrollWidth - clientWidth} px: ${names.join(', ')}`)
  }
  return flaws
}

async function brokenRules(page: Page): Promise<string[]> {
  // Evaluated directly, since the page's policy forbids scripts from outside.
  if (!await page.evaluate(() => !!window.axe)) await page.evaluate(axe.source)
  return page.evaluate(async () => {
    const { violations } = await window.axe!.run({
      rules: { 'target-size': { enabled: true } },
      resultTypes: ['violations'],
      iframes: false,
      preload: false,
    })
    // Some row is always half covered by a bar or a floating button until one scrolls. That does not make it too small.
    const isOnlyCovered = ({ any }: axe.NodeResult) => any.some(({ data }) => data?.messageKey === 'partiallyObscured')
    return violations.flatMap(({ id, nodes }) =>
      nodes.filter((node) => !isOnlyCovered(node)).slice(0, 5).map(({ target, failureSummary = '' }) =>
        `${id} at ${target.join(' ')}: ${failureSummary.replace(/^.*\n/, '').replace(/\s+/g, ' ').trim()}`))
  })
}
