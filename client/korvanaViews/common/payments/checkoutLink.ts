import { brandAddress } from '@/both/brandAddress'
import { settings } from '@/client/platform/settings'
import { useTrainer } from '../people/trainerContext'

/** The addresses that trainers give to clients. The whole team sells under its owner's name. */

const { manager } = useTrainer()

const address = () => brandAddress(settings, manager.value) ?? location.origin

/** Returns the page where a visitor signs up for a plan, or buys a product. */
export const checkoutLink = (sold: { product: string } | { addon: string }): string =>
  `${address()}/checkout-form/${manager.value?.personalData.subdomain ?? ''}?${new URLSearchParams(sold)}`
