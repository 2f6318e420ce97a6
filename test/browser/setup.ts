import { execFileSync } from 'node:child_process'
import { chromium } from 'playwright-core'
import type { TestProject } from 'vitest/node'
import { startCompanion } from '../companion'
import { findChromium } from '../programs'
import dumpEmptyDatabase from '../server/emptyDatabase'

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the browser takes orders. */
    chromium: string
    /** Where the demonstration is served, and the password of everybody in it. */
    address: string
    password: string
  }
}

const password = 'entrenar'
const browserArguments = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
  // A microphone that beeps, for the pages that a test allows it to.
  '--use-fake-device-for-media-stream',
  // Pages reach nothing but this machine.
  '--no-proxy-server',
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1',
]

/** One browser, and the built page on a server with the demonstration's data, for all browser tests. */
export default async function startBrowser(project: TestProject): Promise<() => Promise<void>> {
  execFileSync(process.execPath, ['scripts/build.mjs'], { stdio: 'inherit' })
  const browser = await chromium.launchServer({ executablePath: findChromium(), args: browserArguments })
  const server = startCompanion([process.execPath, 'build/server/demo.js'], {
    env: { PORT: '0', DEMO_PASSWORD: password, LIMIT_FACTOR: '1000', TZ: 'Europe/Madrid' },
  })
  // For the servers of the tests' own, unless the server tests have made it already.
  const removeDump = process.env.TEST_EMPTY_DATABASE ? undefined : await dumpEmptyDatabase()
  // The people are told last.
  const [, address = ''] = await server.printed(/Korvana: (\S+)[^]*@/)
  project.provide('chromium', browser.wsEndpoint())
  project.provide('address', address)
  project.provide('password', password)

  return async () => {
    await Promise.all([browser.close(), server.end()])
    removeDump?.()
  }
}
