import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'

const folder = mkdtempSync(join(tmpdir(), 'korvana-builds-'))
afterAll(() => rmSync(folder, { recursive: true }))

const script = '../../../scripts/putInPlace.mjs'
const { putInPlace } = (await import(script)) as { putInPlace(fresh: string, target: string): Promise<void> }

const page = join(folder, 'page')
const day = 24 * 3600

async function build(...files: string[]): Promise<string[]> {
  const fresh = join(folder, 'new')
  mkdirSync(join(fresh, 'page'), { recursive: true })
  for (const file of files) writeFileSync(join(fresh, 'page', file), file)
  await putInPlace(fresh, folder)
  return readdirSync(page).toSorted()
}

function passDays(count: number): void {
  for (const file of readdirSync(page)) utimesSync(join(page, file), 0, Date.now() / 1000 - count * day)
}

it('After an update, files that open pages may still load are kept for a week, however old they are', async () => {
  expect(await build('index.html', 'may.js')).toEqual(['index.html', 'may.js'])
  passDays(30)
  expect(await build('index.html', 'june.js')).toEqual(['index.html', 'june.js', 'may.js'])
  passDays(8)
  expect(await build('index.html', 'july.js')).toEqual(['index.html', 'july.js', 'june.js'])
})
