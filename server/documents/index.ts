import type { Area } from '@/server/platform/area'
import { documentMethods, documentPublications } from './access'
import { libraryMethods } from './library'

/** The documents that a team shares with its clients. */
export const documents = {
  indexes: {
    filesForClients: { fields: ['team'] },
  },
  methods: { ...libraryMethods, ...documentMethods },
  publications: documentPublications,
} satisfies Area
