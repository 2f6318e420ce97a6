import type { LandingInfo, PricingColumn, PricingLine } from '@/collections/landing'
import { each } from '../each'

/** The fields of a landing page, in the order in which the page shows them. */

const oneToEight = [1, 2, 3, 4, 5, 6, 7, 8] as const
export const photoSlots = oneToEight.map((number) => `transformation${number}` as const)
export const featureLines = oneToEight.map((number) => `item${number}` as const)
export const faqPairs = ['one', 'two', 'three', 'four', 'five', 'six'] as const
export const mostColumns = 8

export type PhotoSlot = (typeof photoSlots)[number]
export type FeatureLine = (typeof featureLines)[number]

/** Returns the eight lines of a column: the given ones, then empty ones. */
export const featuresOf = (lines: readonly PricingLine[]) =>
  each(featureLines, (_, index): PricingLine => lines[index] ?? { checked: null, description: '' })

export const faqOf = (h1: string, pairs: readonly (readonly [q: string, a: string])[]): LandingInfo['faq'] =>
  ({ h1, ...each(faqPairs, (_, index) => ({ q: pairs[index]?.[0] ?? '', a: pairs[index]?.[1] ?? '' })) })

/** True for a product, which is sold once, and not as a subscription. */
export const isProduct = ({ frecuency }: Pick<PricingColumn['plan'], 'frecuency'>) => Number(frecuency) === -1

/** Returns the landing page of a trainer who has not written one. It promises only what is true for every trainer. */
export const firstLanding = (business = ''): LandingInfo => ({
  h1: business,
  h2: 'Entrenamiento personal a tu medida',
  h3: 'Tu plan, tu progreso y un chat directo, siempre en el móvil.',
  youtubeURL: '',
  pricing: '',
  transformations: each(photoSlots, () => ''),
  faq: faqOf('Preguntas frecuentes', [
    ['¿Dónde veo mis entrenamientos?', 'En tu zona privada, desde el móvil o el ordenador, con lo que toca cada día.'],
    ['¿Cómo sigo mi progreso?', 'Apuntas tus resultados, medidas y fotos, y ves tu evolución semana a semana.'],
  ]),
})
