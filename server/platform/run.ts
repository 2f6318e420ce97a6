import { messageOf, report } from './report'
import { SettingsError } from './settings'

/**
 * Runs the server that `start` returns, until a signal closes it. Errors that the operator can fix, such as a wrong
 * setting, are printed in one line.
 */
export async function run(start: () => Promise<{ close(): Promise<void> }>): Promise<void> {
  // Only the process's own user may read the files that it writes.
  process.umask(0o077)
  // An error that nobody handles must not end the server for everybody.
  process.on('unhandledRejection', (error) => report('Error inesperado', error))
  try {
    const server = await start()
    let stopping = 0
    const stop = () => {
      // npm repeats signals that have already arrived here. A later one comes from somebody who does not want to wait.
      if (stopping && performance.now() - stopping > 1000) process.exit(1)
      if (stopping) return
      stopping = performance.now()
      server.close().then(() => process.exit(0), fail)
    }
    process.on('SIGTERM', stop)
    process.on('SIGINT', stop)
    // Sent when the window of the terminal is closed.
    process.on('SIGHUP', stop)
  } catch (error) {
    fail(error)
  }
}

function fail(error: unknown): never {
  console.error(error instanceof SettingsError ? error.message : messageOf(error))
  process.exit(1)
}
