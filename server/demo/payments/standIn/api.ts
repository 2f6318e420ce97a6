import type { IncomingHttpHeaders } from 'node:http'
import { z } from 'zod'
import { Failure, invalid } from './books'
import { cardFieldEndpoints, endpoints } from './endpoints'
import { type Platform, platformEndpoints } from './platform'
import { decodeForm, routeIn, written } from './wire'

export interface Request {
  /** "POST /v1/customers" */
  name: string
  headers: IncomingHttpHeaders
  /** The body, or without one the query. */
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

const expansions = z.array(z.string()).default([])

/** Answers the requests of the package and of the card field. */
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
    // The service would take a request that names no account for the platform's own. None of ours means that.
    const desk = platform.desk(String(headers['stripe-account']))
    return json(200, written(route.entry(desk, given, route.id), platform.address, desk, expansions.parse(expand)))
  }

  /** Of a request with a key the first answer holds, also that it broke down before or after it had taken effect. */
  return (request: Request, fails?: 'before' | 'after'): Answer => {
    const { 'idempotency-key': given, 'stripe-account': account } = request.headers
    const key = given && request.name.startsWith('POST') ? `${String(account)} ${String(given)}` : undefined
    const asked = `${request.name} ${request.form}`
    const first = key && remembered.get(key)
    if (first) {
      const message = 'Keys for idempotent requests can only be used again with the same parameters.'
      return first.request === asked ? first.answer : failed(new Failure(400, { type: 'idempotency_error', message }))
    }
    let answer: Answer
    try {
      answer = fails === 'before' ? breakdown : perform(request)
    } catch (error) {
      answer = failed(error)
    }
    if (fails) answer = breakdown
    if (key && answer.status !== 401 && answer.status !== 403) remembered.set(key, { request: asked, answer })
    return answer
  }
}
