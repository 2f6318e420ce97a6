import type { IncomingHttpHeaders } from 'node:http'
import { z } from 'zod'
import { Failure, invalid } from './books'
import { cardFieldEndpoints, endpoints } from './endpoints'
import { type Platform, platformEndpoints } from './platform'
import { decodeForm, routeIn, written } from './wire'

export interface Request {
  /** Method and path, such as "POST /v1/customers". */
  name: string
  headers: IncomingHttpHeaders
  /** The body, or the query if there is none. */
  form: string
}

export interface Answer {
  status: number
  headers?: Record<string, string>
  body?: string | Buffer
}

const json = (status: number, body: string): Answer =>
  ({ status, body, headers: { 'Content-Type': 'application/json' } })

export const breakdown = json(500, '{"error":{"type":"api_error","message":"Something went wrong."}}')

export function failed(error: unknown): Answer {
  if (!(error instanceof Failure)) throw error
  const { type, message } = error.error
  const told = type === 'invalid_grant' ? { error: type, error_description: message } : { error: error.error }
  return json(error.status, JSON.stringify(told))
}

const refusal = (status: number, type: string, message: string) => failed(new Failure(status, { type, message }))

export const tooMany = refusal(429, 'rate_limit_error', 'Too many requests hit the API too quickly.')
const inUse = refusal(409, 'idempotency_error', 'There is another request under way with this key.')

const expansions = z.array(z.string()).default([])

/** Answers requests of the `stripe` package and of the card field. */
export function openApi(platform: Platform, keys: { secret: string; publishable: string }) {
  const remembered = new Map<string, { request: string; answer: Answer }>()

  function perform({ name, headers, form }: Request): Answer {
    const { expand, ...given } = name.includes('/v2/') ? z.looseObject({}).parse(JSON.parse(form)) : decodeForm(form)
    const ofField = routeIn(cardFieldEndpoints, name)
    if (headers.authorization !== `Bearer ${ofField ? keys.publishable : keys.secret}`) {
      throw invalid('Invalid API Key provided.', undefined, 401)
    }
    const own = routeIn(platformEndpoints, name)
    if (own) return json(200, written(own.entry(platform, given, own.id), platform.address))

    const route = ofField ?? routeIn(endpoints, name)
    if (!route) throw invalid(`Unrecognized request URL (${name}).`, undefined, 404)
    // The real service applies a request without this header to the platform's own account. Korvana never means that,
    // so it is an error here.
    const desk = platform.desk(String(headers['stripe-account']))
    return json(200, written(route.entry(desk, given, route.id), platform.address, desk, expansions.parse(expand)))
  }

  function keyOf({ name, headers: { 'idempotency-key': given, 'stripe-account': account } }: Request) {
    return given && name.startsWith('POST') ? `${String(account)} ${String(given)}` : undefined
  }

  /**
   * Answers a request. The first answer to an idempotency key is repeated, even if it was a breakdown before or after
   * the request took effect.
   */
  function answer(request: Request, fails?: 'before' | 'after'): Answer {
    const key = keyOf(request)
    const asked = `${request.name} ${request.form}`
    const first = key && remembered.get(key)
    if (first) {
      const message = 'Keys for idempotent requests can only be used again with the same parameters.'
      return first.request === asked ? first.answer : refusal(400, 'idempotency_error', message)
    }
    let given: Answer
    try {
      given = fails === 'before' ? breakdown : perform(request)
    } catch (error) {
      given = failed(error)
    }
    if (fails) given = breakdown
    if (key && given.status !== 401 && given.status !== 403) remembered.set(key, { request: asked, answer: given })
    return given
  }

  return {
    answer,
    /** Refuses other requests with the same idempotency key until `work` is done. */
    async holdKey(request: Request, work: Promise<unknown>): Promise<void> {
      const key = keyOf(request)
      const isFirst = !!key && !remembered.has(key)
      if (isFirst) remembered.set(key, { request: `${request.name} ${request.form}`, answer: inUse })
      await work
      if (isFirst) remembered.delete(key)
    },
  }
}
