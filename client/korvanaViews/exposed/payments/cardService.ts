import type { Stripe } from '@stripe/stripe-js'
import { loadStripe } from '@stripe/stripe-js/pure'
import { settings } from '@/client/platform/settings'

/** Loads the payment service for a trainer's account. Card numbers go from its field to the service, never to us. */
export async function openCardService(stripeAccount: string): Promise<Stripe> {
  // `loadStripe` uses a script that is already there.
  if (settings.STRIPE_ADDRESS && !window.Stripe) await loadScript(`${settings.STRIPE_ADDRESS}/v3/`)
  const service = await loadStripe(settings.STRIPE_KEY, { stripeAccount, locale: 'es' })
  if (!service) throw new Error('The payment service has not started')
  return service
}

const loadScript = (src: string) => new Promise((onload, onerror) => {
  document.head.append(Object.assign(document.createElement('script'), { src, onload, onerror }))
})
