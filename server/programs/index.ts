import type { Area } from '@/server/platform/area'
import { programMethods, programPublications } from './programs'

/** The library of programs. */
export const programs = {
  indexes: {
    programs: { fields: ['team', 'public'] },
  },
  methods: programMethods,
  publications: programPublications,
} satisfies Area
