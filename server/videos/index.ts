import type { Area } from '@/server/platform/area'
import { videoSessionMethods, videoSessionPublications } from './videoSessions'

/** The library of recorded classes. */
export const videos = {
  indexes: {
    videoSessions: { fields: ['team', 'public'] },
  },
  methods: videoSessionMethods,
  publications: videoSessionPublications,
} satisfies Area
