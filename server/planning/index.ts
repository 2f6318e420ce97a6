import type { Area } from '@/server/platform/area'
import { recalculateComplianceClient } from './shared/compliance'

/** A client's calendar. */
export const planning = {
  indexes: {
    calEvents: { dated: [['clientId', 'date']] },
  },
  operations: { recalculateComplianceClient },
} satisfies Area
