import { readFileSync } from 'node:fs'
import { afterAll, afterEach, expect, vi } from 'vitest'

/** Test files share the modules that they load, and the globals. Each begins with what no other has changed. */

vi.useRealTimers()
vi.restoreAllMocks()
vi.unstubAllGlobals()

// One that mocks modules has all of them anew, and leaves none behind.
if (/\bvi\.(un)?mock(ed)?\(/.test(readFileSync(expect.getState().testPath!, 'utf8'))) {
  vi.resetModules()
  afterAll(() => void vi.resetModules())
}

afterEach(({ task }) => {
  if (task.result?.state === 'fail') console.log(`TEST_SEED=${process.env.TEST_SEED} brings the same ground again`)
})
