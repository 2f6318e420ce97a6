import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'

/** The commit of the last release, which people have open when they are updated. To be changed after each release. */
const commit = 'b38daaa3'

/** The source of the release's demonstration, on a folder whose data is kept. */
const studio = `import { fileURLToPath } from 'node:url'
  import { startDemo } from './demo/start'
  import { run } from './platform/run'
  await run(() => startDemo(process.argv[2]!, { page: fileURLToPath(new URL('../page', import.meta.url)) }))`
const bundling = `import { bundle } from './scripts/bundle.mjs'
  await bundle(['server/studio.ts'], 'build/studio')`

/** Returns the built page of the last release, and the program of its demonstration. */
export function lastRelease(): { page: string; studio: string } {
  const folder = resolve('build', commit)
  if (!existsSync(folder)) build(folder)
  return { page: resolve(folder, 'build/page'), studio: resolve(folder, 'build/studio/studio.js') }
}

function build(folder: string): void {
  // A folder for each process, because two test files may build at the same time.
  const cwd = `${folder}-${process.pid}`
  mkdirSync(cwd, { recursive: true })
  const sources = execFileSync('git', ['archive', commit], { maxBuffer: 2 ** 30 })
  execFileSync('tar', ['-x'], { cwd, input: sources })
  // If the release needs other packages, its build installs them.
  const [before, after] = [cwd, '.'].map((place) => readFileSync(resolve(place, 'package-lock.json'), 'utf8'))
  if (before === after) symlinkSync(resolve('node_modules'), resolve(cwd, 'node_modules'))
  writeFileSync(resolve(cwd, 'server/studio.ts'), studio)
  execFileSync(process.execPath, ['scripts/build.mjs'], { cwd })
  execFileSync(process.execPath, ['--input-type=module', '--eval', bundling], { cwd })
  try {
    renameSync(cwd, folder)
  } catch {
    rmSync(cwd, { recursive: true })
  }
}
