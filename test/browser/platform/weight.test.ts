import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openAs, openPage } from '../support'

/** Tests the size of scripts and styles. One wrong import would add a calendar or a chart to every first visit. */

async function kilobytes(page: Page): Promise<number> {
  await page.waitForLoadState('networkidle')
  return page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name }) => /\.(js|css)$/.test(name))
      .reduce((sum, { encodedBodySize }) => sum + encodedBodySize / 1000, 0))
}

test('The login page takes at most 150 kB of script and style', async () => {
  const page = await openPage({ path: '/login' })
  await page.locator('input[type=password]').waitFor()
  expect(await kilobytes(page)).toBeLessThan(150)
})

test('A client\'s first visit takes at most 200 kB, including the preloaded files for training', async () => {
  const page = await openAs({ email: 'marta@cliente.example' }, { kept: true })
  await page.locator('.entry').first().waitFor()
  await page.waitForFunction(() => performance.getEntriesByType('resource').some(({ name }) => /\/training-/.test(name)))
  expect(await kilobytes(page)).toBeLessThan(200)
})
