import { execFileSync } from 'node:child_process'
import type { TestProject } from 'vitest/node'
import { startCompanion } from '../companion'
import { findChromium, findFirefox, findWebKit } from '../programs'

declare module 'vitest' {
  interface ProvidedContext {
    /** The browser's program. */
    chromium: string
    /** The program of the other engine, which `engines/` drives. */
    engine: string
    /** Where the demonstration is served, and the password of everybody in it. */
    address: string
    password: string
  }
}

const password = 'entrenar'

/** The built page on a server with the demonstration's data, for all browser tests. */
export default async function startBrowser(project: TestProject): Promise<() => Promise<void>> {
  execFileSync(process.execPath, ['scripts/build.mjs'], { stdio: 'inherit' })
  const server = startCompanion([process.execPath, 'build/server/demo.js'], {
    env: { PORT: '0', DEMO_PASSWORD: password, LIMIT_FACTOR: '1000', TZ: 'Europe/Madrid' },
  })
  // The people are told last.
  const [, address = ''] = await server.printed(/Korvana: (\S+)[^]*@/)
  project.provide('chromium', findChromium())
  project.provide('engine', process.env.ENGINE === 'webkit' ? findWebKit() : findFirefox())
  project.provide('address', address)
  project.provide('password', password)

  return () => server.end()
}
