import type { Page } from 'playwright-core'
import { drawn } from './walker'

/** Returns what can be pressed on this screen, but not on a phone. Menus and folds are opened on both. */
export async function missingOnPhones(page: Page): Promise<string[]> {
  const desk = page.viewportSize()!
  const atDesk = await page.evaluate(pressable, 'main')
  await page.setViewportSize({ width: 390, height: 844 })
  const onPhone = await page.evaluate(pressable, 'body')
  await page.setViewportSize(desk)
  // A page notices its new width in the next frame. Before that, it would open the next screen as on a phone.
  await page.evaluate(drawn)
  return atDesk.filter((name) => name && !onPhone.includes(name))
}

/**
 * Runs in the page. Returns the names of its buttons, links and fields. Column headings are left out: they sort, and
 * phones have a menu for that.
 */
async function pressable(place: string): Promise<string[]> {
  const nameOf = (element: HTMLElement & { labels?: NodeListOf<HTMLElement> }) =>
    (element.ariaLabel || element.labels?.[0]?.innerText || element.innerText || element.title)
      .replace(/\s+/g, ' ').replace(/^\+ | ?\d+$/g, '').trim().toLowerCase()
  const elements = (selector: string) => [...document.querySelectorAll<HTMLElement>(`${place} :is(${selector})`)]
    .filter((element) => element.checkVisibility() && !element.closest('th'))
  const drawn = () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))

  const names = new Set<string>()
  const look = () => elements('a[href], button, input, select, textarea').forEach((one) => names.add(nameOf(one)))
  await drawn()
  look()
  // Opens one of each kind, since the menus of all rows are alike: "Acciones: Marta", "Acciones: Javier".
  const folds = new Map(elements('button[aria-expanded=false]').map((fold) => [nameOf(fold).split(':')[0], fold]))
  for (const fold of folds.values()) {
    fold.click()
    await drawn()
    look()
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
    await drawn()
  }
  return [...names]
}
