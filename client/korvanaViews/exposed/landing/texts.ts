import { isProduct } from '@/both/landing/record'
import { periodText } from '@/both/payments/periods'
import type { PricingColumn } from '@/collections/landing'

type Sold = Pick<PricingColumn['plan'], 'frecuency'>

const months = ({ frecuency }: Sold) => periodText(frecuency, '1 mes')

/** Returns the period that the price of an offer pays for. */
export const monthsText = (plan: Sold): string => (isProduct(plan) ? 'PAGO ÚNICO' : `POR ${months(plan).toUpperCase()}`)

export const chooseText = (plan: Sold, ofProduct = 'LO QUIERO'): string =>
  isProduct(plan) ? ofProduct : `Quiero ${months(plan)}`
