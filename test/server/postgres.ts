import { execFileSync } from 'node:child_process'
import { chownSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { startCompanion } from '../companion'
import { findPostgres } from '../programs'

declare module 'vitest' {
  interface ProvidedContext {
    postgres: string
  }
}

export default async function startPostgres(project: TestProject): Promise<() => Promise<void>> {
  const { address, end } = await runPostgres()
  project.provide('postgres', address)
  return end
}

/**
 * Starts a PostgreSQL server for this process alone, on a socket in a folder of its own, which is deleted in the end.
 * `given` replaces settings of the tests.
 */
export async function runPostgres(...given: string[]): Promise<{ address: string; end(): Promise<void> }> {
  const { initdb, postgres } = findPostgres()
  const folder = mkdtempSync(join(tmpdir(), 'korvana-postgres-'))
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  const data = join(folder, 'data')
  // PostgreSQL refuses to run as root.
  const user = process.getuid?.() === 0 ? { uid: idOfNobody('-u'), gid: idOfNobody('-g') } : undefined
  if (user) chownSync(folder, user.uid, user.gid)
  const options = { ...user, cwd: folder }

  const cluster = ['-D', data, '-U', 'korvana', '-A', 'trust', '-E', 'UTF8', '--locale=C', '--no-sync']
  execFileSync(initdb, cluster, { ...options, stdio: 'pipe' })
  const settings = [
    'listen_addresses=',
    `unix_socket_directories=${folder}`,
    'max_connections=300',
    'fsync=off',
    'full_page_writes=off',
    ...given,
  ].flatMap((setting) => ['-c', setting])
  // SIGQUIT ends the server without waiting for its clients.
  const server = startCompanion([postgres, '-D', data, ...settings], options, 'QUIT')
  await server.printed(/ready to accept connections/)
  return { address: `postgres://korvana@localhost/postgres?host=${encodeURIComponent(folder)}`, end: server.end }
}

const idOfNobody = (kind: '-u' | '-g') => Number(execFileSync('id', [kind, 'nobody'], { encoding: 'utf8' }))
