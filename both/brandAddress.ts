import type { TrainerRow } from './account/rows'

/**
 * Returns the address at which the people of a team open Korvana, if the platform has a domain for its brands. An owner
 * with a phone app has a subdomain, whose pages show the brand even before anybody has signed in.
 */
export function brandAddress(
  { WEB_DOMAIN, SUBDOMAIN }: Record<'WEB_DOMAIN' | 'SUBDOMAIN', string>,
  owner: Pick<TrainerRow, 'personalData'> | undefined,
): string | undefined {
  const { linkToStores, subdomain } = owner?.personalData ?? {}
  return WEB_DOMAIN ? `https://${(linkToStores?.android && subdomain) || SUBDOMAIN}.${WEB_DOMAIN}` : undefined
}
