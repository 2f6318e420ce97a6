import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openAs, openPage } from '../support'

/**
 * Tests the size of scripts and styles, and when they are requested. One wrong import would add a calendar or a chart
 * to every first visit.
 */

/** Returns the size of all scripts and styles, once the page has loaded the named files and what they import. */
async function kilobytes(page: Page, ...last: string[]): Promise<number> {
  const size = await page.waitForFunction((names) => {
    const files = (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name }) => /\.(js|css)$/.test(name))
    const isLoaded = (part: string) => files.some(({ name }) => name.includes(part))
    const requested = [...document.querySelectorAll<HTMLLinkElement>('[rel=modulepreload], [rel=stylesheet]')]
    return names.every((name) => isLoaded(`/${name}-`)) && requested.every(({ href }) => isLoaded(href))
      && files.reduce((sum, { encodedBodySize }) => sum + encodedBodySize / 1000, 0)
  }, last)
  return await size.jsonValue() as number
}

test('The login page takes at most 150 kB of script and style', async () => {
  const page = await openPage({ path: '/login' })
  expect(await kilobytes(page, 'icons', 'AccountForm')).toBeLessThan(150)
})

test('A client\'s first visit takes at most 200 kB, including all that is loaded ahead', async () => {
  const page = await openAs({ email: 'marta@cliente.example' }, { kept: true })
  expect(await kilobytes(page, 'icons', 'mutations', 'training', 'loginClientsKorvana', 'prefetch')).toBeLessThan(200)
})

test('The public page names its files, so a browser requests them before any script has run', async () => {
  const page = await openPage({ path: '/vidal/landing' })
  await kilobytes(page, 'icons', 'landingTrainers')
  const html = await (await page.request.get('/vidal/landing')).text()
  const files = await page.evaluate(() =>
    performance.getEntriesByType('resource').flatMap(({ name }) => /\/assets\/.+\.(js|css)$/.exec(name)?.[0] ?? []))
  const unnamed = files.filter((file) => !html.includes(file))
  expect(unnamed).toEqual([expect.stringContaining('icons')])
})
