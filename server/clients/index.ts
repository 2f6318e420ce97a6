import type { Area } from '@/server/platform/area'
import { activityMethods, activityPublications, sweepFeed } from './activity'
import { archiveMethods } from './archive'
import { assignmentMethods } from './assignment'
import { listPublications } from './lists'
import { clientProfileMethods } from './profile'
import { purchaseMethods } from './purchases'
import { recordPublications } from './record'
import { insertRecentTask } from './shared/recentTasks'
import { clientSignUpMethods } from './signUp'
import { tellOfUntoldLeads } from './untoldLeads'

/** Clients: their sign-up, record, trainers, purchases and archive. */
export const clients = {
  indexes: {
    clients: {
      unique: ['userId'],
      fields: ['subscriptionData.professionalId', 'subscriptionData.stripeSubscription'],
      lists: ['subscriptionData.collaboratorId'],
    },
    leads: { fields: ['professionalId'] },
    recentTasks: { dated: [['professionalId', 'date'], ['clientId', 'date']] },
  },
  methods: {
    ...clientSignUpMethods,
    ...clientProfileMethods,
    ...assignmentMethods,
    ...archiveMethods,
    ...purchaseMethods,
    ...activityMethods,
  },
  publications: { ...listPublications, ...recordPublications, ...activityPublications },
  operations: { insertRecentTask },
  jobs: { sweepFeed, tellOfUntoldLeads },
} satisfies Area
