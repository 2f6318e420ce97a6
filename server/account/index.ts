import type { Area } from '@/server/platform/area'
import { dayNotice } from './dayNotice'
import { emailMethods } from './email'
import { homeScreenRoutes } from './homeScreen'
import { integrationMethods } from './integrations'
import { invitationMethods, invitationPublications } from './invitations'
import { lastingLoginRoutes } from './lastingLogin'
import { loginMethods, loginPublications } from './logins'
import { syncMarketing } from './marketing/sync'
import { preferenceMethods } from './preferences'
import { profileMethods } from './profile'
import { removalMethods } from './removal'
import { signUpMethods } from './signUp'
import { forgetStrangers } from './strangers'
import { teamMethods, trainerPublications } from './trainers'
import { versionMethods } from './version'

/** Sign-up and sign-in, profiles, preferences and the team. */
export const account = {
  indexes: {
    accounts: { unique: ['emailKey'], fields: ['formerEmail'], lists: ['logins'] },
    professionals: {
      unique: ['userId', 'personalData.subdomain'],
      fields: ['subscriptionData.teamProfessional', 'paymentsData.stripe_user_id', 'paymentsData.knownAccount'],
    },
    guests: { fields: ['professionalId'] },
    secrets: {},
    consentsLog: {},
    activity: {},
  },
  methods: {
    ...loginMethods,
    ...emailMethods,
    ...signUpMethods,
    ...invitationMethods,
    ...teamMethods,
    ...removalMethods,
    ...profileMethods,
    ...preferenceMethods,
    ...integrationMethods,
    ...versionMethods,
  },
  publications: { ...loginPublications, ...invitationPublications, ...trainerPublications },
  jobs: { dayNotice, syncMarketing, forgetStrangers },
  routes: { ...lastingLoginRoutes, ...homeScreenRoutes },
} satisfies Area
