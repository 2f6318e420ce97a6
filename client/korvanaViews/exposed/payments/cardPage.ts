import { type RouteLocationRaw, useRoute, useRouter } from 'vue-router'
import { waitingAnswers } from '@/client/korvanaViews/exposed/clients/shared/signUpAnswers'
import { checkoutState } from '@/client/korvanaViews/exposed/clients/shared/state'
import { lacksRole, userId } from '@/client/platform/accounts/accounts'
import { alertMessage, alertTimed } from '@/client/platform/dialogs/alerts'
import { forgetVisitor } from '@/client/platform/drafts/visitor'
import { needsNewDocument } from '@/client/platform/thirdParties/documentPolicy'
import { linkTo } from '@/imports/startup/client/routes'
import type { Outcome } from './cardPayment'
import { forgetPayment, keptPayment } from './shared/pendingPayment'

const pendingNote = 'Si el cobro se confirma, tu compra aparecerá en unos minutos. Compruébalo antes de volver a pagar.'

/** Guards a card page, and leads on from it. Visitors without answers from the sign-up are sent there first. */
export function useCardPage(goods: 'product' | 'addon') {
  const route = useRoute()
  const router = useRouter()
  const params = { subdomain: String(route.params.subdomain) }
  const goodsId = () => [route.query[goods]].flat()[0] ?? undefined

  const payment = keptPayment(params.subdomain)
  if (payment?.email) checkoutState.formCompleted ??= { email: payment.email }
  const hasBuyer = !!payment || (!!userId.value && !lacksRole.value) || !!waitingAnswers()
  if (!hasBuyer) void router.replace({ name: 'checkout', params, query: { [goods]: goodsId() } })

  /** Replaces this page by the next one, so that no step back leads to a second payment. */
  async function leave(outcome: Outcome, to: RouteLocationRaw, trouble: string): Promise<void> {
    const email = checkoutState.formCompleted?.email
    checkoutState.formCompleted = email ? { email } : undefined
    forgetVisitor()

    const told = outcome === 'paid'
      ? alertTimed({ title: '¡Genial!', text: 'Pago realizado con éxito' })
      : alertMessage(`${trouble}\n\n${pendingNote}`)
    const { path } = router.resolve(to)
    const isNewDocument = needsNewDocument(path)
    // Awaited, because the alert would end with this document. If it cannot be shown, that must not look like a failed
    // payment.
    if (isNewDocument) await told.catch(console.warn)
    // Only now: if the page is closed while it shows the message, it must not ask for another payment.
    forgetPayment()
    if (isNewDocument) location.replace(path)
    else await router.replace(to)
  }

  return { hasBuyer, goodsId, leave, completed: linkTo('checkoutCompleted', params), hub: linkTo('clientMore') }
}
