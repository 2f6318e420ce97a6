import { readFileSync } from 'node:fs'
import { afterAll, expect, vi } from 'vitest'

/** Test files share the modules that they load. One that mocks any has all of them anew, and leaves none behind. */
if (/\bvi\.(un)?mock\(/.test(readFileSync(expect.getState().testPath!, 'utf8'))) {
  vi.resetModules()
  afterAll(() => void vi.resetModules())
}
