import { isProduct } from '@/both/landing/record'
import type { LandingInfo } from '@/collections/landing'
import type { Addon } from '@/collections/payments'

/** Updates the prices on a public page. Its columns have copies of the products, and must show what visitors pay. */
export function followPrices(page: LandingInfo | undefined, products: Pick<Addon, '_id' | 'price'>[]): void {
  for (const { plan } of page?.pricing || []) {
    const product = isProduct(plan) && products.find(({ _id }) => _id === plan.id)
    if (product) Object.assign(plan, { price: product.price })
  }
}
