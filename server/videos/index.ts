import type { Area } from '@/server/platform/area'
import { videoSessionMethods } from './videoSessions'

/** The library of recorded classes. */
export const videos = {
  indexes: {
    videoSessions: { fields: ['team', 'public'] },
  },
  methods: videoSessionMethods,
} satisfies Area
