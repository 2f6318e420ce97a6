import type { Area } from '@/server/platform/area'
import { ownEventMethods } from './ownEvents'

/** The trainers' own events, and live sessions. */
export const agenda = {
  indexes: {
    calEventsProf: { fields: ['team', 'owner'] },
    liveSessions: { fields: ['team'] },
  },
  methods: ownEventMethods,
} satisfies Area
