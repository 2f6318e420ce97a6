import { useRoute, useRouter } from 'vue-router'
import { takeFromAddress } from '@/client/platform/thirdParties/privateQuery'
import { shellState } from '@/imports/startup/client/state'

/** Reads the email and the token from the link of an account page. This page and the next ones fill in the email. */
export function takeAccountLink() {
  const { para = '', email = para, token = '' } = takeFromAddress(useRoute(), useRouter(), ['token', 'para', 'email'])
  if (email) shellState.email = email
  return { token, email }
}
