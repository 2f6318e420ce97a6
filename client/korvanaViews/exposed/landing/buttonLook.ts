import type { PricingColumn } from '@/collections/landing'

/** What is recommended stands out by its button too. */
export const buttonLook = ({ recommended }: PricingColumn, columns: readonly PricingColumn[]): string =>
  recommended || !columns.some((column) => column.recommended) ? 'btn-primary' : 'btn-outline-primary'
