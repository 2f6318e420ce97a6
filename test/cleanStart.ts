import { readFileSync } from 'node:fs'
import { afterAll, afterEach, expect, vi } from 'vitest'

/** Undoes what an earlier test file has changed, because test files share modules and globals. */

vi.useRealTimers()
vi.restoreAllMocks()
vi.unstubAllGlobals()

// A file that mocks modules loads all of them again, and leaves none to the next file.
if (/\bvi\.(un)?mock(ed)?\(/.test(readFileSync(expect.getState().testPath!, 'utf8'))) {
  vi.resetModules()
  afterAll(() => void vi.resetModules())
}

afterEach(({ task }) => {
  if (task.result?.state === 'fail') console.log(`TEST_SEED=${process.env.TEST_SEED} repeats these random faults`)
})
