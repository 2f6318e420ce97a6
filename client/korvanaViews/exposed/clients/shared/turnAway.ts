import { ask } from '@/client/platform/connection/calls'
import { busy } from '@/client/platform/dialogs/busy'
import { router } from '@/imports/startup/client/router'
import type { SignUpAnswers } from './signUpAnswers'
import { checkoutState } from './state'

/** Whoever finds no free place is remembered for the trainer, and told so on a page of its own. */
export async function turnAway(
  professionalId: string,
  subdomain: string,
  { email = '', name = '', surname = '' }: Partial<Pick<SignUpAnswers, 'email' | 'name' | 'surname'>>,
): Promise<void> {
  // The way there may end this document.
  await busy(ask('saveLead', email, name, surname, professionalId, checkoutState.product)).catch(console.warn)
  await router.push({ name: 'checkoutNoVacancies', params: { subdomain } })
}
