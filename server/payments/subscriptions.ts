import { z } from 'zod'
import { sameTimeFrom, unusedCents } from '@/both/payments/paidTime'
import { planCents } from '@/both/payments/prices'
import { isRunning } from '@/both/payments/renewal'
import { Refusal } from '@/both/platform/caller'
import { clientOf } from '@/both/rights'
import type { ClientSubscription } from '@/collections/clients'
import { type Instant, now } from '@/collections/types'
import { changeClient } from '@/server/clients/shared/change'
import { id, optional } from '@/server/platform/arguments'
import { type MemberContext, method } from '@/server/platform/declare'
import { KeyedLock } from '@/server/platform/keyedLock'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { NtfGeneric } from '@/server/platform/notices'
import type { Services } from '@/server/platform/services'
import { clearedPlan, followSubscription, recordFields, tellOfPlan, zoneOf } from './clientPlans'
import { confirmationLetter, hoursToConfirm, renewalLetter } from './letters'
import { planOnSale, plansOf } from './plans'
import { sellerOf } from './sellers'
import { updateCustomer } from './service/charging'
import type { Seller } from './service/client'
import {
  beginService, changePrice, setRenewal, type Subscription, subscriptionOf,
} from './service/subscriptions'
import { expectNoPurchase, settleCardSubscription } from './shared/leaving'
import { step, waiting } from './steps'

/**
 * The actions of trainers and clients on a plan, and on the credit that it leaves. `runAction` begins with the state at
 * the payment service, so that an action can simply be repeated if its answer was lost.
 */

const lock = new KeyedLock()

/** Worded for trainers and clients alike. */
const planHasChanged = () => new Refusal('El plan ha cambiado mientras tanto. Revísalo y vuelve a intentarlo.')

/** An archived client would pay for a plan without being able to use it. */
const archivedNow = ({ caller }: MemberContext) => new Refusal(
  caller.kind === 'client'
    ? 'Tu entrenador ha puesto fin a tu suscripción. Escríbele por el chat para activarla de nuevo.'
    : 'Este cliente está archivado. Reactívalo antes de renovar su plan.',
)

/** `current` is how the client's record should be, `stored` how it was. May return the id of a new subscription. */
type Action = (
  seller: Seller, subscription: Subscription, current: ClientSubscription, stored: ClientSubscription,
) => Promise<string | void>

const ended = () => new Refusal('Esta suscripción ya ha terminado.', 'recordGone')

/** Runs an action on a subscription, then updates the client's record. `named` is the one that the page has shown. */
async function runAction(
  context: MemberContext, clientId: string, named: string | undefined, action: Action, mayHaveEnded = false,
): Promise<void> {
  const { subscriptionData: kept } = await clientOf(context.db, context.caller, clientId)
  const subscriptionId = kept.stripeSubscription
  if (!subscriptionId) throw named ? ended() : new Refusal('Este cliente no tiene una suscripción de pago.')
  if (named && named !== subscriptionId) throw planHasChanged()
  const seller = await sellerOf(context, kept.professionalId)

  await lock.run([subscriptionId], async () => {
    const subscription = await subscriptionOf(seller, subscriptionId)
    const hasEnded = subscription.status === 'canceled'
    // The record may be outdated, because of a change just before, or of one whose answer was lost.
    const current = { ...kept, ...recordFields(kept, subscription, await plansOf(context, kept.professionalId)) }
    const running = hasEnded && !mayHaveEnded ? undefined : await action(seller, subscription, current, kept)
    if (running && running !== subscriptionId) {
      await step(context, ({ db }) => db.clients.update(clientId, ({ subscriptionData }) => {
        if (subscriptionData.stripeSubscription === subscriptionId) subscriptionData.stripeSubscription = running
      }))
    }
    await followSubscription(context, seller, running ?? subscriptionId)
    if (hasEnded && !running) throw ended()
  })
}

/** Returns the current minute. Two processes that are called within it send the same request, which counts once. */
const thisMinute = (): Instant => `${now().slice(0, 16)}:00.000Z`

const paused = () => new Refusal('El cobro de este plan está en pausa. Reanúdalo antes.')

/** Refuses unless the current period was paid: unpaid time must neither be extended nor credited. */
function expectPaid({ status, isAwaitingCharge, isPaused }: Subscription): void {
  if (status !== 'active' && status !== 'trialing') {
    throw new Refusal('Este plan tiene un pago pendiente. Vuelve a intentarlo cuando se haya cobrado.')
  }
  if (isAwaitingCharge && isPaused) throw paused()
  if (isAwaitingCharge) throw new Refusal('Este plan se está renovando ahora mismo. Vuelve a intentarlo en una hora.')
}

export const subscriptionMethods = {
  stripeCancelSubscription: method('member', [id, id], (context, clientId, named) =>
    runAction(context, clientId, named, (seller, subscription) =>
      setRenewal(seller, subscription, context.caller.kind === 'client' ? 'Cliente' : 'Entrenador')), waiting),

  stripeReactivateSubscription: method('member', [id, id], (context, clientId, named) =>
    runAction(context, clientId, named, async (seller, subscription, { archived }, stored) => {
      if (archived) throw archivedNow(context)
      await setRenewal(seller, subscription)
      // The stored record counts too: an earlier call may have switched the renewal on, and lost its answer.
      const wasEnding = subscription.endsWithPeriod || stored.cancel_at_period_end
      if (wasEnding && context.caller.kind === 'trainer') {
        context.afterAnswer(() => tellOfPlan(context, clientId, renewalLetter))
      }
    }), waiting),

  /** Starts the service. All time that was paid counts from today, even if the subscription has already ended. */
  stripeInitiateService: method('trainer', [id], (context, clientId) =>
    runAction(context, clientId, undefined, async (seller, subscription, { planActive }) => {
      const { status, start, paidUntil } = subscription
      if (planActive) return
      // Postponing the next charge creates an invoice of 0 €, by which the change would count as paid.
      if (subscription.confirmPrice) {
        throw new Refusal('El cliente aún no ha confirmado su cambio de plan. Inicia el servicio cuando lo haya hecho.')
      }
      if (status !== 'canceled') expectPaid(subscription)
      else if (paidUntil <= start) throw ended()
      const until = sameTimeFrom(thisMinute(), start, paidUntil)
      return beginService(seller, subscription, until)
    }, true), waiting),

  /**
   * Notes a service that had started already, without the trainer having said so. The charges stay as they are. This is
   * no argument of the method above, since a server of the previous version would ignore it.
   */
  stripeServiceHadBegun: method('trainer', [id], async (context, clientId) => {
    await changeClient(context, clientId, ({ subscriptionData: plan }) => {
      const isWaiting = plan.stripeSubscription && !plan.planActive
      if (isWaiting) Object.assign(plan, { planActive: true, planActiveDate: plan.start_date })
    })
  }, { fleeting: true }),

  /** Changes the client's plan. If the bank wants a confirmation, the client gets a mail with the link for it. */
  stripeChangeToOtherSub: method('trainer', [id, id, id], async (context, clientId, named, planId) => {
    await runAction(context, clientId, named, async (seller, subscription, kept) => {
      const { stripePlan: price } = await planOnSale(context, kept.professionalId, planId)
      if (price === subscription.price) return
      // The service would not charge the difference, but give credit for time that was never paid because of the pause.
      if (subscription.isPaused) throw paused()
      expectPaid(subscription)
      const minute = thisMinute()
      const { paid = planCents(kept.plan_price ?? 0, kept.coupon), serviceStart, periodStart, periodEnd } = subscription
      const unused = unusedCents(paid, serviceStart ?? periodStart, periodEnd, minute)
      const key = `change ${subscription.invoice} ${price} ${minute}`
      await changePrice(seller, subscription, { price, unused, key })
    })
    const { subscriptionData: plan } = await clientOf(context.db, context.caller, clientId)
    const { confirmPlan, confirmPlanAt = '' } = plan
    if (confirmPlan) context.afterAnswer(() => tellConfirmation(context, clientId, planId, confirmPlanAt))
    return { isUnconfirmed: !!confirmPlan }
  }, waiting),

  stripeChangeToGuest: method('trainer', [id, optional(id)], async (context, clientId, named) => {
    const client = await clientOf(context.db, context.caller, clientId)
    const { status, stripeSubscription: ended, professionalId } = client.subscriptionData
    // Another page has already done the same.
    if (status === 'activeGuest') return
    if (named && named !== ended) throw planHasChanged()
    await settleCardSubscription(context, client)
    // Voiding an unpaid invoice gives back the credit that had paid a part of it.
    if (ended && isRunning({ status })) {
      await followSubscription(context, await sellerOf(context, professionalId), ended)
    }
    await changeClient(context, clientId, ({ subscriptionData }) => {
      // The client may have bought another plan in the meantime, which would go on charging unnoticed.
      if (subscriptionData.stripeSubscription && subscriptionData.stripeSubscription !== ended) throw planHasChanged()
      Object.assign(subscriptionData, clearedPlan)
    })
  }, waiting),

  /**
   * Deletes a client's credit, which the trainer has given back. Otherwise the payment service would also subtract it
   * from later payments. `returned` is the credit that the page has shown.
   */
  stripeCreditReturned: method('trainer', [id, z.number()], async (context, clientId, returned) => {
    const client = await clientOf(context.db, context.caller, clientId)
    const { credit, professionalId, stripeCustomer } = client.subscriptionData
    // Another page has already done the same.
    if (!credit) return
    if (credit !== returned) throw planHasChanged()
    // A payment that waits for the bank has used the credit, and would bring it back if it failed.
    await expectNoPurchase(context, client, client)
    if (stripeCustomer) await updateCustomer(await sellerOf(context, professionalId), stripeCustomer, { balance: 0 })
    await changeClient(context, clientId, ({ subscriptionData }) => delete subscriptionData.credit)
  }, waiting),
}

async function tellConfirmation(services: Services, clientId: string, planId: string, link: string): Promise<void> {
  const client = await services.db.clients.get(clientId, ['userId', 'personalData', 'subscriptionData'])
  if (!client) return
  const { userId, personalData: { name, email }, subscriptionData: { professionalId } } = client
  const plan = await planOnSale(services, professionalId, planId)
  const brand = await brandOfTeam(services, professionalId)
  const heading = 'Confirma tu cambio de plan'
  await NtfGeneric(services, userId, professionalId, heading, plan.name, 'clientMore', hoursToConfirm)
  const zone = await zoneOf(services, userId)
  await services.mail.send({ to: email, ...confirmationLetter(brand, name, plan, zone, link) })
}
