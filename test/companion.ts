import { type ChildProcess, execFileSync, spawn, type SpawnOptions } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'

/**
 * Shell script that runs the program "$@" and ends it when the script's input closes: because a test asks for it, or
 * because this process has ended in whatever way.
 */
const watched = 'exec 3<&0; "$@" & program=$!; { read _ <&3; kill -s "$SIGNAL" $program; } & wait $program'

/** Bundles a source into a program, inside the project, where it finds its packages. */
export function builtProgram(source: string): { path: string; remove(): void } {
  mkdirSync('build', { recursive: true })
  const folder = mkdtempSync('build/companion-')
  const script = `import { bundle } from './scripts/bundle.mjs'
    await bundle(['${source}'], '${folder}')`
  execFileSync(process.execPath, ['--input-type=module', '--eval', script])
  const path = join(folder, `${basename(source, '.ts')}.js`)
  return { path, remove: () => rmSync(folder, { recursive: true, force: true }) }
}

export interface Companion {
  /** Resolves to the first match in the program's output. */
  printed(pattern: RegExp): Promise<RegExpMatchArray>
  end(): Promise<void>
}

/** Milliseconds. A little less than the timeout of a test, which would not tell what the program has printed. */
const patience = 170_000

/** Starts a program that serves the tests. */
export function startCompanion(command: string[], options: SpawnOptions = {}, signal = 'TERM'): Companion {
  const program: ChildProcess = spawn('sh', ['-c', watched, 'sh', ...command], {
    ...options,
    env: { ...process.env, ...options.env, SIGNAL: signal },
    stdio: ['pipe', 'pipe', 'pipe'],
    // Keeps signals to the process group of the tests from the program, which ends when its input closes.
    detached: true,
  })
  let text = ''
  let ended = false
  const waiting = new Set<() => void>()
  const tell = () => waiting.forEach((look) => look())
  const hear = (data: Buffer) => {
    text += data.toString()
    tell()
  }
  program.stdout!.on('data', hear)
  program.stderr!.on('data', hear)
  const end = once(program, 'exit').finally(() => {
    ended = true
    tell()
  })

  return {
    async printed(pattern) {
      let timer: NodeJS.Timeout | undefined
      try {
        return await new Promise((resolve, reject) => {
          const fail = (what: string) => reject(new Error(`${command[0]} ${what}:\n${text}`))
          const look = () => {
            const match = pattern.exec(text)
            if (match) resolve(match)
            else if (ended) fail('has ended')
          }
          timer = setTimeout(fail, patience, `has not printed ${String(pattern)}`)
          waiting.add(look)
          look()
        })
      } finally {
        clearTimeout(timer)
        waiting.clear()
      }
    },
    async end() {
      program.stdin!.end()
      await end
    },
  }
}
