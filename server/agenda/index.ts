import type { Area } from '@/server/platform/area'
import { bookingMethods, bookingPublications } from './bookings'
import { meetingMethods } from './meetings'
import { ownEventMethods } from './ownEvents'

/** The trainers' own events, and live sessions. */
export const agenda = {
  indexes: {
    calEventsProf: { fields: ['team', 'owner'] },
    liveSessions: { dated: [['team', 'date']] },
  },
  methods: { ...ownEventMethods, ...meetingMethods, ...bookingMethods },
  publications: bookingPublications,
} satisfies Area
