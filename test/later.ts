import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'

/** Passes data that take long to prepare to the tests, in a file. Only tests that need them wait for the file. */

export function provide(file: string, content: string | Uint8Array): void {
  writeFileSync(`${file}.new`, content)
  renameSync(`${file}.new`, file)
}

export async function provided(file: string) {
  for (const end = performance.now() + 180_000; !existsSync(file); await pause(50)) {
    if (performance.now() > end) throw new Error(`${file} was not written in time`)
  }
  return readFileSync(file)
}
