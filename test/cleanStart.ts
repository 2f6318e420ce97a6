import { readFileSync } from 'node:fs'
import { afterAll, expect, vi } from 'vitest'

/** Test files share the modules that they load, and the globals. Each begins with what no other has changed. */

vi.useRealTimers()
vi.restoreAllMocks()
vi.unstubAllGlobals()

// One that mocks modules has all of them anew, and leaves none behind.
if (/\bvi\.(un)?mock\(/.test(readFileSync(expect.getState().testPath!, 'utf8'))) {
  vi.resetModules()
  afterAll(() => void vi.resetModules())
}
