import type { Area } from '@/server/platform/area'
import { calendarPublications } from './calendar'
import { eventMethods } from './events'
import { recountCompliance } from './nightly'
import { ownAgendaMethods, ownAgendaPublications } from './ownAgenda'
import { assignmentMethods } from './programs'
import { resultMethods } from './results'
import { recalculateComplianceClient } from './shared/compliance'

/** A client's calendar. */
export const planning = {
  indexes: {
    calEvents: { fields: ['payload._id'], dated: [['clientId', 'date']] },
  },
  methods: { ...eventMethods, ...assignmentMethods, ...resultMethods, ...ownAgendaMethods },
  publications: { ...calendarPublications, ...ownAgendaPublications },
  operations: { recalculateComplianceClient },
  jobs: { recountCompliance },
} satisfies Area
