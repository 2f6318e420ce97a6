import { settings } from '@/client/platform/settings'
import { useTrainer } from '../people/trainerContext'

/** The addresses that a trainer hands out. The whole team sells under its owner's name. */

const { manager } = useTrainer()

/** A trainer with an app of his own has a host of his own, where the platform has a domain for that. */
export function brandAddress(): string {
  if (!settings.WEB_DOMAIN) return location.origin
  const { linkToStores, subdomain } = manager.value?.personalData ?? {}
  return `https://${(linkToStores?.android && subdomain) || settings.SUBDOMAIN}.${settings.WEB_DOMAIN}`
}

/** Where a visitor signs up for a plan, or buys a product. */
export const checkoutLink = (sold: { product: string } | { addon: string }): string =>
  `${brandAddress()}/checkout-form/${manager.value?.personalData.subdomain ?? ''}?${new URLSearchParams(sold)}`
