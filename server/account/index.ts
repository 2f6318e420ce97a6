import type { Area } from '@/server/platform/area'
import { emailMethods } from './email'
import { integrationMethods } from './integrations'
import { invitationMethods, invitationPublications } from './invitations'
import { loginMethods, loginPublications } from './logins'
import { preferenceMethods } from './preferences'
import { profileMethods } from './profile'
import { signUpMethods } from './signUp'
import { teamMethods, trainerPublications } from './trainers'
import { versionMethods } from './version'

/** Signing up and in, profiles, preferences and the team. */
export const account = {
  indexes: {
    accounts: { unique: ['emailKey'] },
    professionals: { unique: ['userId', 'personalData.subdomain'], fields: ['subscriptionData.teamProfessional'] },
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
    ...profileMethods,
    ...preferenceMethods,
    ...integrationMethods,
    ...versionMethods,
  },
  publications: { ...loginPublications, ...invitationPublications, ...trainerPublications },
} satisfies Area
