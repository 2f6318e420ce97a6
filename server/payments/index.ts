import type { Area } from '@/server/platform/area'
import { productMethods, productPublications } from './products'

/** What trainers sell, and how it is paid. */
export const payments = {
  indexes: {
    addons: { fields: ['professionalId'] },
  },
  methods: productMethods,
  publications: productPublications,
} satisfies Area
