import { ask } from '@/client/platform/connection/calls'
import { busy } from '@/client/platform/dialogs/busy'
import { router } from '@/imports/startup/client/router'
import type { SignUpAnswers } from './signUpAnswers'
import { checkoutState } from './state'

/** Stores a visitor for whom there is no free place as a lead of the trainer, and opens the page that tells him so. */
export async function turnAway(
  professionalId: string,
  subdomain: string,
  { email = '', name = '', surname = '' }: Partial<Pick<SignUpAnswers, 'email' | 'name' | 'surname'>>,
): Promise<void> {
  // Awaited, because opening the next page may end this document.
  await busy(ask('saveLead', email, name, surname, professionalId, checkoutState.product)).catch(console.warn)
  await router.push({ name: 'checkoutNoVacancies', params: { subdomain } })
}
