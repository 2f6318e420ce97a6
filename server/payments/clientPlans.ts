import { storedName } from '@/both/people'
import type { ClientSubscription } from '@/collections/clients'
import type { SubscriptionPlan } from '@/collections/payments'
import { now } from '@/collections/types'
import { dayInWords, zonesOf } from '@/server/agenda/shared/zones'
import { brandOfTeam, clientLogin } from '@/server/platform/mail/brand'
import type { Services } from '@/server/platform/services'
import { changeLetter, type PlanLetter, startLetter, unpaidLetter } from './letters'
import { plansOf } from './plans'
import { Rejection, type Seller } from './service/client'
import { type Subscription, subscriptionOf, voidUnpaid } from './service/subscriptions'
import { step } from './steps'

/** Copies the state of a client's plan from the payment service to the client's record. */

type PlanFields = Partial<ClientSubscription>

/** Fields that clear what a paid plan writes into a record. `stripeCustomer` and `credit` stay for other payments. */
export const clearedPlan = {
  status: 'activeGuest', plan_name: 'Invitado',
  plan_description: undefined, plan_price: undefined, plan_frecuency: undefined, coupon: undefined,
  planActive: undefined, planActiveDate: undefined, start_date: undefined, current_period_end: undefined,
  cancel_at_period_end: undefined, cancel_at: undefined, canceled_at: undefined, canceledBy: undefined,
  isPaused: undefined,
  stripeSubscription: undefined, stripePlan: undefined, confirmPlanAt: undefined, confirmPlan: undefined,
  askedAt: undefined,
} satisfies PlanFields

/** Returns a plan's fields for the record of a client, who keeps the plan as it was when it was bought. */
export const copyOf = ({ name, description, price, frecuency, stripePlan }: SubscriptionPlan): PlanFields =>
  ({ plan_name: name, plan_description: description, plan_price: price, plan_frecuency: frecuency, stripePlan })

/** Returns the record's fields by the subscription's state, which also shows changes whose answer was lost. */
export function recordFields(kept: PlanFields, subscription: Subscription, plans: SubscriptionPlan[]): PlanFields {
  const { status, price, serviceStart, endsWithPeriod, endsOn, isRenewed, confirmPrice } = subscription
  const other = price === kept.stripePlan ? undefined : plans.find(({ stripePlan }) => stripePlan === price)
  // The service removes a coupon for one charge at once. Here it stays for the period that it has made cheaper.
  const spent = kept.coupon?.duration === 'once' && !isRenewed && !other ? kept.coupon : undefined
  return {
    ...(other && copyOf(other)),
    ...(serviceStart && !kept.planActive && { planActive: true, planActiveDate: serviceStart }),
    status,
    coupon: subscription.coupon ?? spent,
    start_date: subscription.start,
    current_period_end: (endsWithPeriod && endsOn) || subscription.periodEnd,
    cancel_at_period_end: endsWithPeriod,
    cancel_at: endsWithPeriod ? undefined : endsOn,
    canceled_at: endsWithPeriod || status === 'canceled' ? subscription.canceledAt : undefined,
    canceledBy: subscription.canceledBy,
    isPaused: subscription.isPaused || undefined,
    credit: (subscription.credit ?? kept.credit) || undefined,
    stripeSubscription: subscription.id,
    confirmPlanAt: subscription.confirmAt,
    confirmPlan: confirmPrice && plans.find(({ stripePlan }) => stripePlan === confirmPrice)?.id,
    askedAt: subscription.askedAt,
  }
}

/** Reads a subscription from the service, and updates the record of the client who has it. */
export async function followSubscription(services: Services, seller: Seller, subscriptionId: string): Promise<void> {
  const { db } = services
  const client = await db.clients.findOne(
    { 'subscriptionData.stripeSubscription': subscriptionId },
    ['subscriptionData.professionalId'],
  )
  if (!client) return
  const teamId = client.subscriptionData.professionalId
  if (!(await db.professionals.count({ '_id': teamId, 'paymentsData.stripe_user_id': seller.account }))) return

  const subscription = await subscriptionOf(seller, subscriptionId)
  if (subscription.status === 'canceled') await voidUnpaid(seller, subscriptionId).catch(ignoreRejection)
  const plans = await plansOf(services, teamId)
  await step(services, async (whole) => {
    let isNewlyUnpaid = false
    let isOther = false
    let news: PlanFields = {}
    await whole.db.clients.update(client._id, ({ subscriptionData: kept }) => {
      const isNews = kept.stripeSubscription === subscriptionId && (kept.askedAt ?? '') <= subscription.askedAt
      isNewlyUnpaid = isNews && subscription.status === 'past_due' && kept.status !== 'past_due'
      news = isNews ? recordFields(kept, subscription, plans) : {}
      // Older records lack `stripePlan`. They get it here, which does not mean another plan.
      isOther = !!news.stripePlan && (!!kept.stripePlan || kept.plan_price !== news.plan_price)
      Object.assign(kept, news)
    })
    if (isNewlyUnpaid) whole.afterAnswer(() => tellUnpaid(whole, client._id))
    // Mailed here, and not by the method that has asked for the change: its answer may have been lost.
    const letterOf = news.planActive ? startLetter : isOther && changeLetter
    if (letterOf) whole.afterAnswer(() => tellOfPlan(whole, client._id, letterOf))
  })
}

/** For `catch`: ignores refusals. Several events of an end may void the same invoices, and the plan must end anyway. */
function ignoreRejection(error: unknown): void {
  if (!(error instanceof Rejection)) throw error
}

/** Mails the client and the owner that a charge was not paid. Otherwise they would notice only when the plan ends. */
async function tellUnpaid(services: Services, clientId: string): Promise<void> {
  const { db, mail } = services
  const client = await db.clients.get(clientId, ['personalData', 'subscriptionData'])
  const owner = client && (await db.professionals.get(client.subscriptionData.professionalId, ['personalData.email']))
  if (!owner) return
  const { personalData: { email }, subscriptionData: plan } = client
  const brand = await brandOfTeam(services, plan.professionalId)
  const hisPlan = `${brand.address}/clientes/${clientId}/informacion`
  await mail.send({ to: email, ...unpaidLetter(brand, plan, plan.confirmPlanAt ?? clientLogin(brand, email)) })
  await mail.send({ to: owner.personalData.email, ...unpaidLetter(brand, plan, hisPlan, storedName(client)) })
}

/** Mails the client about the plan. Only to be called when the record is up to date. */
export async function tellOfPlan(services: Services, clientId: string, letterOf: PlanLetter): Promise<void> {
  const { db, mail } = services
  const client = await db.clients.get(clientId, ['userId', 'personalData', 'subscriptionData'])
  if (!client) return
  const { userId, personalData: { name, email }, subscriptionData: plan } = client
  const nextDay = dayInWords(await zoneOf(services, userId), plan.current_period_end ?? now())
  const brand = await brandOfTeam(services, plan.professionalId)
  await mail.send({ to: email, ...letterOf(brand, name, plan, nextDay, clientLogin(brand, email)) })
}

/** Returns the client's time zone, so that mails name the same day and hour as the app. */
export const zoneOf = async (services: Services, userId: string) =>
  (await zonesOf(services, [userId])).get(userId) ?? services.settings.TIME_ZONE
