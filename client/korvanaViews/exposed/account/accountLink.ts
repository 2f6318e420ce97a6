import { useRoute, useRouter } from 'vue-router'
import { takeFromAddress } from '@/client/platform/thirdParties/privateQuery'
import { shellState } from '@/imports/startup/client/state'

/** What the link has said that led to an account page. Its email is filled in here, and on the pages that follow. */
export function takeAccountLink() {
  const said = takeFromAddress(useRoute(), useRouter(), ['token', 'email'])
  if (said.email) shellState.email = said.email
  return said
}
