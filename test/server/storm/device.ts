import { setTimeout as pause } from 'node:timers/promises'
import WebSocket from 'ws'
import { Cache } from '@/client/platform/connection/cache'
import { carryThrough, newCall } from '@/client/platform/connection/optimistic'
import type { KeptCall } from '@/client/platform/connection/outbox'
import { CallError, type Login, ServerConnection } from '@/client/platform/connection/serverConnection'
import type { Methods } from '@/server/declarations'
import type { Method } from '@/server/platform/declare'
import { startLine } from '../../line'

type Args<N extends keyof Methods> = Methods[N] extends Method<infer I, unknown> ? I : never

/** A phone on a line of its own. What was pressed stays on it until it is answered, while its pages come and go. */
export async function startDevice(
  server: () => number, login: Login, subscriptions: [name: string, args: unknown[]][],
) {
  const line = await startLine(server)
  const waiting = new Map<string, KeptCall>()
  const refusals: string[] = []

  /** A page begins with what earlier ones have left, also where one of them is still open in another tab. */
  function openPage() {
    let isOpen = true
    const sockets: WebSocket[] = []
    const cache = new Cache()
    const connection = new ServerConnection({
      open() {
        sockets.push(new WebSocket(`ws://127.0.0.1:${line.port}/socket`))
        return sockets.at(-1)!.on('error', () => {}) as never
      },
      cache,
      login: () => login,
      loginEnded: () => void refusals.push('The login has ended'),
    })
    const outbox = {
      sent: (call: KeptCall) => void (isOpen && waiting.has(call.seed) && waiting.set(call.seed, call)),
      ended: (seed: string) => void (isOpen && waiting.delete(seed)),
    }

    function carry(call: KeptCall, isLeft: boolean): void {
      carryThrough({ cache, connection, login: () => login, outbox }, { ...call }, isLeft).catch((error: unknown) => {
        const reason = error instanceof CallError ? error.reason : String(error)
        if (isOpen) refusals.push(`${call.name} ${JSON.stringify(call.args)}: ${reason}`)
      })
    }

    for (const [name, args] of subscriptions) connection.open(name, args, () => {})
    for (const call of [...waiting.values()].toSorted((one, other) => one.at - other.at)) carry(call, true)
    return {
      cache,
      press<N extends keyof Methods>(name: N, ...args: Args<N>): void {
        const call = { ...newCall(name, args), accountId: login.accountId }
        waiting.set(call.seed, call)
        carry(call, false)
      },
      /** As when a phone needs the memory: nothing of it runs any more. */
      end(): void {
        isOpen = false
        for (const socket of sockets) socket.terminate()
        connection.stop()
      },
    }
  }

  let page = openPage()
  return {
    line,
    waiting,
    refusals,
    page: () => page,
    async reopen(tabsOverlapFor = 0): Promise<void> {
      const earlier = page
      if (!tabsOverlapFor) earlier.end()
      page = openPage()
      await pause(tabsOverlapFor)
      earlier.end()
    },
    async close(): Promise<void> {
      page.end()
      await line.cut()
    },
  }
}

export type Device = Awaited<ReturnType<typeof startDevice>>
