import { activityMethods, activityPublications } from './activity'
import { archiveMethods } from './archive'
import { assignmentMethods } from './assignment'
import { documentMethods, documentPublications } from './documents'
import { formMethods } from './forms'
import { listPublications, versionMethods } from './lists'
import { profileMethods } from './profile'
import { clientSignUpMethods } from './signUp'

/** A trainer's work with his clients, and how they come to him. */
export const clientMethods = {
  ...clientSignUpMethods,
  ...versionMethods,
  ...profileMethods,
  ...assignmentMethods,
  ...archiveMethods,
  ...formMethods,
  ...documentMethods,
  ...activityMethods,
}

export const clientListPublications = {
  ...listPublications,
  ...documentPublications,
  ...activityPublications,
}
