import type { Stripe, StripeCardElement } from '@stripe/stripe-js'
import { onMounted, onUnmounted, type Ref, ref } from 'vue'
import { ask } from '@/client/platform/connection/calls'
import { alertMessage } from '@/client/platform/dialogs/alerts'
import { busy } from '@/client/platform/dialogs/busy'
import { toastError } from '@/client/platform/dialogs/toasts'
import { kindOf } from '@/client/platform/reason'
import { openCardService } from './cardService'
import { forgetPayment, keepPayment, type PendingPayment } from './shared/pendingPayment'

/** A card that the payment service has accepted. The server charges each of them once, however often it is named. */
interface CardSetup {
  setupIntent: { id: string; client_secret: string | null }
}

/** Asks the server to charge the card. If the server refuses, nothing was charged. */
export type Charge = (setup: CardSetup) => Promise<'active' | 'paid' | 'pending' | { confirm: string }>

/** `pending`: the outcome is not known yet. The server settles it by itself, and the buyer must not pay again. */
export type Outcome = 'paid' | 'pending'

const style = {
  base: {
    'color': '#32325d',
    'fontFamily': '"Helvetica Neue", Helvetica, sans-serif',
    'fontSmoothing': 'antialiased',
    'fontSize': '16px',
    '::placeholder': { color: '#aab7c4' },
  },
  invalid: { color: '#fa755a', iconColor: '#fa755a' },
}

/** Puts the payment service's card field into `place`, and takes a payment from it. */
export function useCardPayment(account: string, place: Readonly<Ref<HTMLElement | null>>) {
  const state = ref<'loading' | 'ready' | 'unreachable'>('loading')
  const mistake = ref('')
  /** The card field, from when it has loaded until the page is left. */
  let field: { service: Stripe; card: StripeCardElement } | undefined
  /** The secret of a card set-up that is not confirmed yet. */
  let secret: string | undefined
  let opening: Promise<string> | undefined

  const openSetup = () => opening ??= ask('createPaymentIntent', account)
    .then(({ client_secret }) => (secret = client_secret))
    .finally(() => (opening = undefined))

  async function start(): Promise<void> {
    state.value = 'loading'
    // Not `busy`: nobody has pressed anything yet, and a blocked page would stop somebody who goes back to his answers.
    if (!secret) openSetup().catch((error: unknown) => place.value && toastError(error))
    const service = await openCardService(account).catch(console.warn)
    if (!service) return void (state.value = 'unreachable')
    if (!place.value) return
    const card = service.elements().create('card', { style })
    card.on('change', ({ error }) => (mistake.value = error?.message ?? ''))
    card.on('ready', () => (state.value = 'ready'))
    card.mount(place.value)
    field = { service, card }
  }

  onMounted(start)
  onUnmounted(() => {
    field?.card.destroy()
    field = undefined
  })

  /** Pays with the card in the field. The page is not blocked while the bank's window may open over it. */
  async function pay(
    name: string, charge: Charge, here: Omit<PendingPayment, 'id'>,
  ): Promise<Outcome | undefined> {
    if (!field) return undefined
    const { service, card } = field
    const opened = secret ?? (await busy(openSetup()))
    keepPayment({ ...here, id: opened.split('_secret_')[0]! })
    const { error, setupIntent } = await service.confirmCardSetup(opened, {
      payment_method: { card, billing_details: { name } },
    })
    // A set-up can be confirmed only once, even if the answer to that was lost.
    if (!error || error.code === 'setup_intent_unexpected_state') secret = undefined
    if (!field) return undefined
    if (error) forgetPayment()
    if (error) return void alertMessage(error.message ?? 'La tarjeta ha sido rechazada.')

    try {
      return await collect(service, () => charge({ setupIntent }))
    } catch (refusal) {
      if (kindOf(refusal) === 'outcomeUnknown') return 'pending'
      forgetPayment()
      // Opened now and not at the next press: by the age of a set-up, the server tells a second tab from a second
      // purchase. A page that has been left needs none, and would block the next page for it.
      if (field) await busy(openSetup()).catch(console.warn)
      throw refusal
    }
  }

  return { state, mistake, start, pay }
}

async function collect(service: Stripe, charge: () => ReturnType<Charge>): Promise<Outcome> {
  let answer = await repeatWhilePending(charge)
  if (typeof answer === 'object') {
    // Only the server knows for certain what the bank has decided.
    await service.confirmCardPayment(answer.confirm).catch(console.warn)
    answer = await repeatWhilePending(charge)
  }
  return answer === 'active' || answer === 'paid' ? 'paid' : 'pending'
}

/** Repeats a pending charge for 8 seconds: the server may learn late what the service or the bank has done. */
async function repeatWhilePending(charge: () => ReturnType<Charge>): ReturnType<Charge> {
  const patience = performance.now() + 8000
  let answer = await charge()
  while (answer === 'pending' && performance.now() < patience) {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    answer = await charge()
  }
  return answer
}
