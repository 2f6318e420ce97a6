import type { PricingColumn } from '@/collections/landing'

/** What is recommended stands out among the offers, and without that all do. */
export const standsOut = ({ recommended }: PricingColumn, columns: readonly PricingColumn[]): boolean =>
  recommended || !columns.some((column) => column.recommended)

export const buttonLook = (column: PricingColumn, columns: readonly PricingColumn[]): string =>
  standsOut(column, columns) ? 'btn-primary' : 'btn-outline-primary'
