import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { startCompanion } from '../companion'
import { bring } from '../later'
import { findChromium, findFirefox, findWebKit } from '../programs'

declare module 'vitest' {
  interface ProvidedContext {
    /** The browser's program. */
    chromium: string
    /** The program of the other engine, which `engines/` drives. */
    engine: string
    /** Will say where the demonstration is served. */
    demo: string
    /** Of everybody in it. */
    password: string
  }
}

const password = 'entrenar'

/** The built page on a server with the demonstration's data, for all browser tests. */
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
  // The people are told last.
  const started = server.printed(/Korvana: (\S+)[^]*@/).then(([, address = '']) => bring(file, address))

  return async () => {
    await started
    await server.end()
    rmSync(folder, { recursive: true, force: true })
  }
}
