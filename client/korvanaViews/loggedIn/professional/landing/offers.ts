import { isProduct } from '@/both/landing/record'
import { periodText } from '@/both/payments/periods'
import type { Option } from '@/client/korvanaViews/common/fields/form'
import type { PricingColumn, ProductAddon } from '@/collections/landing'
import type { Addon } from '@/collections/payments'

export type Offer = PricingColumn['plan']

export const productAddon = ({ _id, name, description, price }: Addon): ProductAddon =>
  ({ id: _id, name, description, price, frecuency: '-1', stripePlan: '', stripeProduct: '' })

const rhythmOf = (offer: Offer): string => (isProduct(offer) ? 'puntual' : periodText(offer.frecuency, 'cada mes'))

/** Returns the options of a select: first the plans and then the products, each under a heading. */
export function optionsOf(offers: readonly Offer[]): Option[] {
  const group = (heading: string, members: Offer[]): Option[] => members.length
    ? [
        { value: heading, label: `--- ${heading} ---`, disabled: true },
        ...members.map((offer) => ({ value: offer.id, label: `${offer.name} -- ${offer.price}€ ${rhythmOf(offer)}` })),
      ]
    : []
  const plans = group('PLANES SUSCRIPCIÓN', offers.filter((offer) => !isProduct(offer)))
  const products = group('PAGOS PUNTUALES', offers.filter(isProduct))
  const gap = products.length ? [{ value: 'empty', label: '', disabled: true }] : []
  return [...plans, ...gap, ...products]
}

export const sampleFeatures = [
  'Planificación Entrenamiento',
  'Recomendaciones Nutricionales',
  'Acceso plataforma privada',
  'Resolución dudas por chat',
  'Seguimiento de avances',
  'Contacto constante',
  'Máxima individualización',
  'Videoconferencia de seguimiento mensual',
]
