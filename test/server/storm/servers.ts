import { builtProgram, startCompanion } from '../../companion'

/** Servers on the same data, each in a process of its own: two beside each other where they can share a database. */
export async function startServers(env: Record<string, string>) {
  const program = builtProgram('test/server/storm/mortalServer.ts')
  let started = 0

  async function start() {
    const own = { env: { ...env, SERVER_NUMBER: `${++started}` } }
    const { printed, end } = startCompanion([process.execPath, '--liftoff-only', program.path], own, 'KILL')
    const [, address = ''] = await printed(/Listening at (\S+) now/)
    return { address, port: Number(new URL(address).port), end }
  }

  const servers = await Promise.all(Array.from({ length: process.env.TEST_DATABASE_URL ? 2 : 1 }, start))
  let lines = 0
  return {
    /** For the next line: they take turns, and one that is dead refuses it. */
    port: () => servers[lines++ % servers.length]!.port,
    /** Kills the one that has lived longest, starts another in its place, and gives the milliseconds that this took. */
    async kill(): Promise<number> {
      const [oldest] = servers
      const begin = Date.now()
      // One that has ended by itself refuses.
      await fetch(oldest!.address)
      await oldest!.end()
      servers.push(await start())
      servers.shift()
      return Date.now() - begin
    },
    async end(): Promise<void> {
      await Promise.all(servers.map((server) => server.end()))
      program.remove()
    },
  }
}
