import { computed } from 'vue'
import { ownTrainer } from '@/client/platform/accounts/people'
import { settings } from '@/client/platform/settings'

/** The trainer's own account at the payment service. A collaborator has none. */

/** Whether the operator has set card payments up. */
export const isSetUp = !!settings.STRIPE_KEY

export const account = computed(() => ownTrainer.value?.paymentsData?.stripe_user_id || undefined)

/** The service has restricted it, until the trainer has given it what it asks for. */
export const cannotCharge = computed(() => !!ownTrainer.value?.paymentsData?.cannotCharge)
