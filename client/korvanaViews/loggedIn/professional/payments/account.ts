import { computed } from 'vue'
import { ownTrainer } from '@/client/platform/accounts/people'
import { settings } from '@/client/platform/settings'

/** The trainer's own account at the payment service. A collaborator has none. */

/** True if the operator has set up card payments. */
export const isSetUp = !!settings.STRIPE_KEY

export const account = computed(() => ownTrainer.value?.paymentsData?.stripe_user_id || undefined)

/** True while the payment service restricts the account, until the trainer has sent the data that it asks for. */
export const cannotCharge = computed(() => !!ownTrainer.value?.paymentsData?.cannotCharge)
