import { isRunning } from '@/both/payments/renewal'
import { Refusal } from '@/both/platform/caller'
import type { Client } from '@/collections/clients'
import type { SubscriptionPlan } from '@/collections/payments'
import { changeClient } from '@/server/clients/shared/change'
import { id } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { NtfGeneric } from '@/server/platform/notices'
import type { Services } from '@/server/platform/services'
import { offerLetter } from './letters'
import { planOnSale } from './plans'
import { sellerOf } from './sellers'

/** Plans that a trainer offers to a guest. */

const mostOffers = 50

export const offerMethods = {
  sendPlanToActiveGuest: method('trainer', [id, id], async (context, clientId, planId) => {
    const { teamId } = context.caller
    const plan = await planOnSale(context, teamId, planId)
    // Refuses without a payment account, since the client could not pay.
    await sellerOf(context, teamId)
    const client = await changeClient(context, clientId, ({ subscriptionData }) => {
      if (isRunning(subscriptionData)) throw new Refusal('Este cliente ya tiene un plan de pago.')
      subscriptionData.offeredPlans = [...(subscriptionData.offeredPlans ?? []), { plan: planId }].slice(-mostOffers)
      subscriptionData.waitingForOfferedPlan = true
    })
    context.afterAnswer(() => tellOffer(context, client, plan))
  }),

  /** Takes back an offer of this plan, the latest if there are several. All others stay, also those made meanwhile. */
  updateOfferedPlans: method('member', [id, id], async (context, planId, clientId) => {
    await changeClient(context, clientId, ({ subscriptionData }) => {
      const offers = subscriptionData.offeredPlans ?? []
      const place = offers.findLastIndex(({ plan }) => plan === planId)
      const left = offers.filter((_, index) => index !== place)
      Object.assign(subscriptionData, { offeredPlans: left, waitingForOfferedPlan: left.length > 0 })
    })
  }),
}

async function tellOffer(services: Services, client: Client, plan: SubscriptionPlan): Promise<void> {
  const { userId, personalData: { name, email }, subscriptionData } = client
  const brand = await brandOfTeam(services, subscriptionData.professionalId)
  const heading = 'Tienes una invitación a un plan de pago'
  await NtfGeneric(services, userId, subscriptionData.professionalId, heading, plan.name, 'viewPlans')
  const letter = offerLetter(brand, name, plan, `${brand.address}/planes-cliente`)
  await services.mail.send({ to: email, ...letter })
}
