import type Stripe from 'stripe'
import { invalidCoupon, notSetUp } from '@/both/payments/texts'
import { Refusal, type RefusalKind } from '@/both/platform/caller'
import { expectNoTransaction } from '@/server/platform/database/openTransaction'
import { fetchOutside } from '@/server/platform/outside'
import type { Settings } from '@/server/platform/settings'

/** The connection to the payment service. Only this folder uses its package and its types. */

/** The service has refused a request, which had no effect. */
export class Rejection extends Refusal {
  constructor(reason: string, readonly code = '', kind?: RefusalKind) {
    super(reason, kind)
  }
}

/** The service has not answered, or not clearly. The request may have taken effect all the same. */
export class NoAnswer extends Refusal {
  /**
   * `isForbidden`: the platform no longer has access to the account. `isRemembered`: the service had an internal error,
   * and for a day repeats it to every request with the same idempotency key.
   */
  constructor(readonly isForbidden = false, readonly isRemembered = false) {
    super('El servicio de pagos no responde. Vuelve a intentarlo en unos minutos.')
  }
}

/** A connected account, and the settings to reach it. */
export interface Seller {
  settings: Settings
  account: string
}

const clients = new WeakMap<Settings, Promise<Stripe>>()

/** Returns the package's client. It is only loaded when needed, since it is large, and many servers never use it. */
export function clientFor(settings: Settings): Promise<Stripe> {
  const { STRIPE_SECRET_KEY, STRIPE_ADDRESS, STRIPE_TIMEOUT } = settings
  if (!STRIPE_SECRET_KEY) throw new Refusal(notSetUp)
  const standIn = STRIPE_ADDRESS ? new URL(STRIPE_ADDRESS) : undefined
  const client = clients.get(settings) ?? import('stripe').then(({ default: Client }) => new Client(STRIPE_SECRET_KEY, {
    telemetry: false,
    timeout: Math.round(STRIPE_TIMEOUT * 1000),
    maxNetworkRetries: 1,
    // The package's own HTTP client would wait without end for an answer that arrives in trickles.
    httpClient: Client.createFetchHttpClient(fetchOutside),
    ...(standIn && { protocol: 'http', host: standIn.hostname, port: standIn.port }),
  }))
  clients.set(settings, client)
  return client
}

type Answer<R> = PromiseLike<R & { lastResponse?: { statusCode: number } }>

/** Sends a request in the platform's own name. Throws a `Rejection` or a `NoAnswer` if it fails. */
export async function askAsPlatform<R>(
  settings: Settings, request: (stripe: Stripe) => Answer<R>, hasKey = false,
): Promise<R> {
  expectNoTransaction('the payment service')
  const stripe = await clientFor(settings)
  const answer = await request(stripe).then(undefined, (error: unknown) => {
    throw error instanceof stripe.errors.StripeError ? refusalOf(error, hasKey) : error
  })
  // The package takes a failure for a success if the body names no error, as that of a proxy may.
  if ((answer.lastResponse?.statusCode ?? 200) >= 300) throw new NoAnswer()
  return answer
}

/** Sends a request for a connected account. `key` is the idempotency key: requests with the same one count once. */
export function ask<R>(
  { settings, account }: Seller,
  request: (stripe: Stripe, options: Stripe.RequestOptions) => Answer<R>,
  key?: string,
): Promise<R> {
  // Without an account the service would silently act on the platform's own.
  if (!account) throw new Error('A request to the payment service names no account')
  return askAsPlatform(settings, (stripe) =>
    request(stripe, { stripeAccount: account, ...(key && { idempotencyKey: key }) }), !!key)
}

/** For `catch`. Returns nothing if the service does not have what was requested. */
export function unlessMissing(error: unknown): undefined {
  if (!(error instanceof Rejection && error.code === 'resource_missing')) throw error
}

/** For `catch` in outbox work (`outbox.ts`), which a `Refusal` ends: a `NoAnswer` becomes an `Error`, for a retry. */
export function retryable(error: unknown): never {
  throw error instanceof NoAnswer && !error.isForbidden ? new Error(error.reason) : error
}

export const idOf = (linked: string | { id: string } | null | undefined): string | undefined =>
  typeof linked === 'string' ? linked : linked?.id

/** True if the bank wants the card's owner to confirm a payment that was requested in their absence. */
export const needsConfirmation = ({ code }: Rejection) =>
  code === 'authentication_required' || code.endsWith('_payment_intent_requires_action')

const cardReasons: Record<string, string> = {
  insufficient_funds: 'La tarjeta no tiene saldo suficiente.',
  expired_card: 'La tarjeta ha caducado.',
  incorrect_cvc: 'El código de seguridad de la tarjeta no es correcto.',
  payment_intent_authentication_failure: 'El banco no ha confirmado el pago.',
  authentication_required: 'El banco pide que el titular confirme el pago.',
}

export const cardRejection = ({ code = '', decline_code = '' }: { code?: string; decline_code?: string }) =>
  new Rejection(
    `${cardReasons[decline_code] ?? cardReasons[code] ?? 'La tarjeta ha sido rechazada.'} No se ha cobrado nada.`,
    code,
  )

function refusalOf(error: Stripe.errors.StripeError, hasKey: boolean): Refusal {
  const { type, code, param, statusCode = 0, requestId } = error
  if (statusCode === 402) return cardRejection(error)
  // The error's message may contain a key or a secret, and so is not logged.
  const isUsual = ['resource_missing', 'resource_already_exists', 'coupon_expired'].includes(code ?? '')
  if (!isUsual) console.error('Servicio de pagos:', { type, code, param, statusCode, requestId })
  // Somebody else has just used up the coupon, or it has just been deleted.
  if (code === 'coupon_expired') return new Rejection(invalidCoupon, code, 'invalidCoupon')
  const isFinal = [400, 404].includes(statusCode) && !['StripeIdempotencyError', 'StripeRateLimitError'].includes(type)
  if (isFinal) {
    return new Rejection('El servicio de pagos no lo ha aceptado. Recarga la página y vuelve a intentarlo.', code)
  }
  return new NoAnswer(statusCode === 403, hasKey && statusCode === 500)
}
