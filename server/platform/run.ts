import { report, said } from './report'
import { SettingsError } from './settings'

/**
 * Makes this process the server that `start` gives: a signal closes it, and what whoever starts it can mend, such as
 * a wrong setting, is told in a line.
 */
export async function run(start: () => Promise<{ close(): Promise<void> }>): Promise<void> {
  // Whatever it writes is for its own user alone.
  process.umask(0o077)
  // What fails with nobody waiting for it must not take everybody's pages down.
  process.on('unhandledRejection', (error) => report('Error inesperado', error))
  try {
    const server = await start()
    let stopping = 0
    const stop = () => {
      // npm hands on signals that have reached us already; a later one comes from somebody who cannot wait.
      if (stopping && performance.now() - stopping > 1000) process.exit(1)
      if (stopping) return
      stopping = performance.now()
      server.close().then(() => process.exit(0), fail)
    }
    process.on('SIGTERM', stop)
    process.on('SIGINT', stop)
    // Whoever closes the terminal's window.
    process.on('SIGHUP', stop)
  } catch (error) {
    fail(error)
  }
}

function fail(error: unknown): never {
  console.error(error instanceof SettingsError ? error.message : said(error))
  process.exit(1)
}
