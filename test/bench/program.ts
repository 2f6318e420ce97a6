import { spawn } from 'node:child_process'
import { once } from 'node:events'

/** Starts the built server in a process of its own, which ends with this one at the latest. */
export async function startProgram(settings: Record<string, string>, command = [process.execPath]) {
  const [name = '', ...args] = [...command, 'build/server/main.js']
  const program = spawn(name, args, { env: { ...process.env, ...settings }, stdio: ['ignore', 'pipe', 'inherit'] })
  const kill = () => void program.kill('SIGKILL')
  process.once('exit', kill)
  const address = await new Promise<string>((resolve, reject) => {
    let printed = ''
    program.stdout.on('data', (data: Buffer) => {
      printed += data.toString()
      const [, found] = /Korvana: (\S+)/.exec(printed) ?? []
      if (found) resolve(found)
    })
    program.once('exit', () => reject(new Error(`The server has ended: ${printed}`)))
  })
  return {
    address,
    pid: program.pid!,
    async end(): Promise<void> {
      program.kill()
      await once(program, 'exit')
      process.off('exit', kill)
    },
  }
}
