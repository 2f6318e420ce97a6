import type { TrainerRow } from './account/rows'

/**
 * Where the people of a team open Korvana, if the platform has a domain for its brands. Owners with an app of their
 * own have a host of their own, whose pages wear their brand before anybody has signed in.
 */
export function brandAddress(
  { WEB_DOMAIN, SUBDOMAIN }: Record<'WEB_DOMAIN' | 'SUBDOMAIN', string>,
  owner: Pick<TrainerRow, 'personalData'> | undefined,
): string | undefined {
  const { linkToStores, subdomain } = owner?.personalData ?? {}
  return WEB_DOMAIN ? `https://${(linkToStores?.android && subdomain) || SUBDOMAIN}.${WEB_DOMAIN}` : undefined
}
