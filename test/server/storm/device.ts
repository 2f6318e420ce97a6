import { setTimeout as pause } from 'node:timers/promises'
import WebSocket from 'ws'
import { Cache } from '@/client/platform/connection/cache'
import { carryThrough, newCall } from '@/client/platform/connection/optimistic'
import type { KeptCall } from '@/client/platform/connection/outbox'
import { type Login, ServerConnection } from '@/client/platform/connection/serverConnection'
import { methods } from '@/server/declarations'
import { startLine } from '../../line'
import type { Deed, Subscription } from './act'

/** Starts a phone with a connection of its own. It stores calls until they are answered, while pages come and go. */
export async function startDevice(
  server: () => number, login: Login, subscriptions: Subscription[],
) {
  const line = await startLine(server)
  const waiting = new Map<string, KeptCall>()
  /** The callbacks of each call. The page that gets the outcome calls them. */
  const told = new Map<string, { answer(value: unknown): void; refuse(error: unknown): void }>()

  /**
   * Opens a page, which repeats the calls that earlier pages have left. If one of these is still open in another tab,
   * only that tab knows of the calls that are never stored, such as payments.
   */
  function openPage(isSecondTab = false) {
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
      loginEnded() {
        throw new Error('The login has ended')
      },
    })
    const outbox = {
      sent: (call: KeptCall) => void (isOpen && waiting.has(call.seed) && waiting.set(call.seed, call)),
      ended: (seed: string) => void (isOpen && waiting.delete(seed)),
    }

    function carry(call: KeptCall, isLeft: boolean): void {
      const { answer, refuse } = told.get(call.seed)!
      carryThrough({ cache, connection, login: () => login, outbox }, { ...call }, isLeft)
        .then((value) => isOpen && answer(value), (error: unknown) => isOpen && refuse(error))
    }

    const ready = Promise.all(subscriptions.map(([name, args]) =>
      new Promise<void>((resolve) => connection.open(name, args, resolve))))
    const isFleeting = ({ name }: KeptCall) => !!methods[name as keyof typeof methods].fleeting
    const left = [...waiting.values()].toSorted((one, other) => one.at - other.at)
    const ofOtherTab = isSecondTab ? left.filter(isFleeting) : []
    for (const call of left) if (!ofOtherTab.includes(call)) carry(call, true)
    return {
      cache,
      /** Resolves when the page shows all its lists. */
      ready,
      /** Makes a call, and resolves with its answer, whichever page gets that. */
      press: (seed: string, { name, args }: Deed) => new Promise<unknown>((answer, refuse) => {
        const call = { ...newCall(name, args), seed, accountId: login.accountId }
        waiting.set(seed, call)
        told.set(seed, { answer, refuse })
        carry(call, false)
      }),
      /** Called when the other tab is closed. Repeats the calls that were left to it. */
      stayAlone(): void {
        for (const call of ofOtherTab) if (waiting.has(call.seed)) carry(call, true)
      },
      /** Stops everything on the page at once, as when the phone needs the memory. */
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
    page: () => page,
    async reopen(tabsOverlapFor = 0): Promise<void> {
      const earlier = page
      if (!tabsOverlapFor) earlier.end()
      page = openPage(tabsOverlapFor > 0)
      await pause(tabsOverlapFor)
      earlier.end()
      page.stayAlone()
    },
    close(): void {
      page.end()
      line.cut()
    },
  }
}

export type Device = Awaited<ReturnType<typeof startDevice>>
