import { useRoute, useRouter } from 'vue-router'
import { takeFromAddress } from '@/client/platform/thirdParties/privateQuery'
import { shellState } from '@/imports/startup/client/state'

/** What the link has said that led to an account page. Its email is filled in here, and on the pages that follow. */
export function takeAccountLink() {
  const { para = '', email = para, token = '' } = takeFromAddress(useRoute(), useRouter(), ['token', 'para', 'email'])
  if (email) shellState.email = email
  return { token, email }
}
