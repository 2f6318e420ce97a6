import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'
import { ZodError } from 'zod'
import { Refusal } from '@/both/platform/caller'
import { resumeAfter } from './limits/work'
import { report } from './report'
import type { Services } from './services'
import { transaction, type TransactionContext } from './transaction'

interface RouteRequest {
  url: URL
  headers: IncomingHttpHeaders
  /** The bytes as they came, since signatures are computed from them. */
  body: Buffer
}

interface RouteAnswer {
  status: number
  headers?: Record<string, string | string[]>
  json?: unknown
  bytes?: Buffer
}

/** Answers an outside service, in one transaction. Nobody is signed in, so the route has to check who is asking. */
export type Route = (context: TransactionContext, request: RouteRequest) => Promise<RouteAnswer> | RouteAnswer
export type Routes = Record<`${'GET' | 'POST'} /api/${string}` | `GET /${string}.txt`, Route>

const longestBody = 1024 * 1024
/** Bytes of all bodies that may arrive from one address at the same time. */
const mostArriving = 8 * longestBody
const arriving = new Map<string, number>()

/** True for everything under /api/, and for the texts that search engines request. */
export const isForRoutes = (address = '') => /^\/(api\/|(robots|sitemap)\.txt$)/.test(address)

/** Answers the requests for which `isForRoutes` is true. */
export function serveRoutes(services: Services, routes: Routes) {
  const byName = new Map(Object.entries(routes))

  async function answer(request: IncomingMessage): Promise<RouteAnswer> {
    const url = new URL(request.url ?? '', services.settings.ROOT_URL)
    const route = byName.get(`${request.method} ${url.pathname}`)
    if (!route) return { status: 404 }
    const body = await resumeAfter(({ requester }) => bodyOf(request, requester?.address ?? ''))
    if (!body) return { status: 413, headers: { Connection: 'close' } }
    return transaction(services, (context) => route(context, { url, headers: request.headers, body }))
  }

  return (request: IncomingMessage, response: ServerResponse): Promise<void> =>
    answer(request).catch(failed).then(({ status, headers, json, bytes }) => {
      const type = json === undefined ? {} : { 'Content-Type': 'application/json' }
      const body = bytes ?? JSON.stringify(json)
      response.writeHead(status, { 'Cache-Control': 'no-store', ...type, ...headers }).end(body)
    })
}

async function bodyOf(request: IncomingMessage, address: string): Promise<Buffer | undefined> {
  const chunks: Buffer[] = []
  let length = 0
  const hold = (bytes: number) => {
    const all = (arriving.get(address) ?? 0) + bytes
    if (all) arriving.set(address, all)
    else arriving.delete(address)
    return all
  }
  try {
    for await (const chunk of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
      length += chunk.length
      if (hold(chunk.length) > mostArriving || length > longestBody) return undefined
      chunks.push(chunk)
    }
    return Buffer.concat(chunks)
  } catch {
    // The sender has aborted the request, and gets no answer.
    return undefined
  } finally {
    hold(-length)
  }
}

function failed(error: unknown): RouteAnswer {
  if (error instanceof Refusal) return { status: 400, json: { reason: error.reason } }
  if (error instanceof ZodError) return { status: 400 }
  report('Ruta', error)
  return { status: 500 }
}
