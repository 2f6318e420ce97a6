import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { startCompanion } from '../companion'
import { provide } from '../later'
import { findChromium, findFirefox, findWebKit } from '../programs'

declare module 'vitest' {
  interface ProvidedContext {
    /** The path of Chromium. */
    chromium: string
    /** The path of the other browser, which the tests in `engines/` control. */
    engine: string
    /** The path of a file, which will contain the demonstration's address. */
    demo: string
    /** The password of everybody in the demonstration. */
    password: string
  }
}

const password = 'entrenar'

/** Builds the page and serves it with the demonstration's data, for all browser tests. */
export default function startBrowser(project: TestProject): () => Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'korvana-demo-'))
  const file = join(folder, 'address')
  project.provide('chromium', findChromium())
  project.provide('engine', process.env.ENGINE === 'webkit' ? findWebKit() : findFirefox())
  project.provide('demo', file)
  project.provide('password', password)

  const program = '"$0" scripts/build.mjs && exec "$0" build/server/demo.js'
  const server = startCompanion(['sh', '-c', program, process.execPath], {
    env: { PORT: '0', DEMO_PASSWORD: password, LIMIT_FACTOR: '1000', TZ: 'Europe/Madrid' },
  })
  // The people are printed last, so the first "@" means that the server is ready.
  const started = server.printed(/Korvana: (\S+)[^]*@/).then(([, address = '']) => provide(file, address))

  return async () => {
    await started
    await server.end()
    rmSync(folder, { recursive: true, force: true })
  }
}
