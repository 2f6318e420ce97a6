import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { startDemo } from './demo/start'
import { run } from './platform/run'

/** Starts the demonstration: Korvana with a small studio, whose data is deleted at the end. */
await run(() => {
  const folder = mkdtempSync(join(tmpdir(), 'korvana-demo-'))
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  return startDemo(folder, { page: fileURLToPath(new URL('../page', import.meta.url)), throwaway: true })
})
