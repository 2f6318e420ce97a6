import type { Area } from '@/server/platform/area'
import { programMethods } from './programs'

/** The library of programs. */
export const programs = {
  indexes: {
    programs: { fields: ['team', 'public'] },
  },
  methods: programMethods,
} satisfies Area
