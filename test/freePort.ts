import { once } from 'node:events'
import { createServer } from 'node:net'

/** Ports that the system never assigns by itself, so that no other program gets one while nobody listens there. */
const [first, count] = [11_000, 20_000]

/** Returns a free port, for a server whose address must be known before it starts, or stay the same after a restart. */
export async function freePort(): Promise<number> {
  const port = first + Math.floor(Math.random() * count)
  const probe = createServer().listen(port)
  try {
    await once(probe, 'listening')
  } catch {
    return freePort()
  }
  await new Promise((closed) => probe.close(closed))
  return port
}
