import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { type Answer, breakdown, failed, openApi, type Request } from './api'
import { type Books, newId } from './books'
import { Events } from './events'
import { pages } from './pages'
import { Platform } from './platform'
import { routeIn } from './wire'

/** A payment service on the loopback, for the tests and the demonstration. The real package talks to it. */

/**
 * A fault in the answer to a request, before or after it has taken effect: an error, a closed connection, no answer, or
 * one that never ends. With `late`, the request takes effect after the caller has given up, and perhaps repeated it.
 */
export interface Fault {
  when: 'before' | 'after' | 'late'
  how: 'fails' | 'cuts' | 'hangs' | 'trickles' | Answer
}

export type StandIn = Awaited<ReturnType<typeof startStandIn>>

/** CORS headers, because the card field sends its requests from the platform's pages. */
const openToPages = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': 'Authorization, *' }

export async function startStandIn(accounts: Books[] = []) {
  const keys = { secret: newId('sk_test'), publishable: newId('pk_test'), signing: newId('whsec') }
  const events = new Events(keys.signing)
  const platform = new Platform(accounts, (...event) => events.add(...event))
  const api = openApi(platform, keys)
  let faultOf: (request: Request) => Fault | undefined = () => undefined

  function answer(request: Request, url: URL, fails?: 'before' | 'after'): Answer {
    if (request.name.startsWith('OPTIONS')) return { status: 204 }
    const page = routeIn(pages, request.name)
    try {
      return page ? page.entry(platform, url.searchParams, page.id) : api.answer(request, fails)
    } catch (error) {
      return failed(error)
    }
  }

  async function serve(message: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(message.url ?? '', platform.address)
    const form = (await text(message)) || url.search.slice(1)
    const request = { name: `${message.method} ${url.pathname}`, headers: message.headers, form }
    const { when, how } = faultOf(request) ?? {}
    if (when === 'late') {
      response.destroy()
      await api.holdKey(request, pause(50))
    }
    const fails = how === 'fails' && when !== 'late' ? when : undefined
    const proper = when === 'before' && !fails ? breakdown : answer(request, url, fails)
    if (how === 'hangs') return
    if (how === 'cuts') return void response.destroy()
    if (how === 'trickles') {
      const trickle = setInterval(() => response.write(' '), 100)
      return void response.on('close', () => clearInterval(trickle))
    }
    const { status, headers, body } = how === 'fails' ? breakdown : how ?? proper
    response.writeHead(status, { ...openToPages, ...headers }).end(body)
  }

  const http = createServer((message, response) => void serve(message, response).catch((error: unknown) => {
    console.error('Servicio de pagos simulado:', error)
    response.destroy()
  }))
  await once(http.listen(0, '127.0.0.1'), 'listening')
  platform.address = `http://127.0.0.1:${(http.address() as AddressInfo).port}`

  return {
    platform,
    events,
    /** The settings of a server that uses this stand-in. */
    environment: {
      STRIPE_ADDRESS: platform.address,
      STRIPE_KEY: keys.publishable,
      STRIPE_SECRET_KEY: keys.secret,
      STRIPE_WEBHOOK_SECRET: keys.signing,
    },
    /** Sets the rule that says which requests have a fault. Without a rule, none has. */
    setFaults: (rule: typeof faultOf = () => undefined) => void (faultOf = rule),
    async close() {
      await events.sendTo(undefined)
      http.close()
      http.closeAllConnections()
    },
  }
}
