import { setTimeout as pause } from 'node:timers/promises'
import { onTestFinished } from 'vitest'
import { builtProgram, startCompanion } from '../../companion'
import { randomOf } from '../../random'
import { databaseLine } from '../databaseLine'

/** Starts servers on the same data, each in a process of its own: two of them if they can share the database. */
export async function startServers(env: Record<string, string>) {
  const program = builtProgram('test/server/storm/killableServer.ts')
  const keptLetters = new Set<string>()
  let started = 0

  async function start() {
    // The connection to the database works until the server has started, which would fail without it.
    const line = env.DATABASE_URL ? await databaseLine() : undefined
    if (line) onTestFinished(line.cut)
    const own = { env: { ...env, SERVER_NUMBER: `${++started}`, ...line && { DATABASE_URL: line.address } } }
    const { printed, end } = startCompanion([process.execPath, '--liftoff-only', program.path], own, 'KILL')
    const [, address = ''] = await printed(/Listening at (\S+) now/)
    return { address, port: Number(new URL(address).port), line, async end() {
      await end()
      const [said] = await printed(/[^]*/)
      for (const [, id] of said.matchAll(/Keeps the letter (\S+)/g)) keptLetters.add(id!)
      // Closes dead connections to the database, too, so that it releases their locks.
      line?.mend()
    } }
  }

  const servers = await Promise.all(Array.from({ length: process.env.TEST_DATABASE_URL ? 2 : 1 }, start))
  let lines = 0
  return {
    /** Returns the port for the next connection. The servers take turns, and a dead one refuses it. */
    port: () => servers[lines++ % servers.length]!.port,
    /** Kills the oldest server, and starts another one in its place. Returns the milliseconds that this took. */
    async kill(): Promise<number> {
      const [oldest] = servers
      const begin = Date.now()
      // Fails if the server has ended by itself.
      await fetch(oldest!.address)
      await oldest!.end()
      servers.push(await start())
      servers.shift()
      return Date.now() - begin
    },
    /** Interrupts the connection between one of the servers and the database now and then. */
    async failLines(end: number): Promise<void> {
      for (const luck = randomOf('database line'); env.DATABASE_URL;) {
        await pause(4000 * luck())
        if (Date.now() > end) return
        const line = servers[Math.floor(luck() * servers.length)]!.line!
        const fail = [line.dropSilently, line.blackhole, line.cut][Math.floor(luck() * 3)]!
        fail()
        await pause(2500 * luck())
        line.mend()
      }
    },
    /** The ids of the mails that servers had stored before they ended. */
    keptLetters,
    async end(): Promise<void> {
      await Promise.all(servers.map((server) => server.end()))
      program.remove()
    },
  }
}
