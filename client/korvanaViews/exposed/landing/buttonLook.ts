import type { PricingColumn } from '@/collections/landing'

/** True for the recommended offer, or for all offers if none is recommended. */
export const standsOut = ({ recommended }: PricingColumn, columns: readonly PricingColumn[]): boolean =>
  recommended || !columns.some((column) => column.recommended)

export const buttonLook = (column: PricingColumn, columns: readonly PricingColumn[]): string =>
  standsOut(column, columns) ? 'btn-primary' : 'btn-outline-primary'
