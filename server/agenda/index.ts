import type { Area } from '@/server/platform/area'
import { bookingMethods, bookingPublications } from './bookings'
import { listPublications } from './lists'
import { meetingMethods } from './meetings'
import { ownEventMethods } from './ownEvents'

/** The trainers' own events, and live sessions. */
export const agenda = {
  indexes: {
    calEventsProf: { fields: ['owner'], dated: [['team', 'date']] },
    liveSessions: { dated: [['team', 'date']] },
  },
  methods: { ...ownEventMethods, ...meetingMethods, ...bookingMethods },
  publications: { ...listPublications, ...bookingPublications },
} satisfies Area
