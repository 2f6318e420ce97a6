import { once } from 'node:events'
import { createServer } from 'node:net'

/** The system hands out none of these by itself: while nobody listens there, no other program gets it. */
const [first, count] = [11_000, 20_000]

/** For a server that has to be known by its address before it starts, or comes back under it. */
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
