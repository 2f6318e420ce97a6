import { invitationMethods, invitationPublications } from './accounts/invitations'
import { accountMethods, accountPublications } from './accounts/methods'
import { signUpMethods } from './accounts/signUp'
import { clientListPublications, clientMethods } from './clients/methods'
import { fileMethods, filePublications } from './files/methods'
import { clientPublications } from './people/clients'
import { profileMethods } from './people/profile'
import { teamMethods, trainerPublications } from './people/trainers'
import { sharedMethods } from './shared'

/** Everything that pages may call. */
export const methods = {
  ...accountMethods,
  ...signUpMethods,
  ...invitationMethods,
  ...fileMethods,
  ...teamMethods,
  ...profileMethods,
  ...clientMethods,
  ...sharedMethods,
}

/** Everything that pages may subscribe to. */
export const publications = {
  ...accountPublications,
  ...invitationPublications,
  ...filePublications,
  ...trainerPublications,
  ...clientPublications,
  ...clientListPublications,
}

export type Methods = typeof methods
export type Publications = typeof publications
