import { hasRole } from '@/client/platform/accounts/accounts'
import { signOut } from '@/client/platform/accounts/signOut'
import { shellState } from '@/imports/startup/client/state'

const roles = ['professional', 'collaborator', 'client'] as const

/** Signs out, for every "Cerrar sesión". Then the role's login page opens, unless the person is to stay here. */
export const signOutByMenu = (stays = false): Promise<boolean> =>
  signOut(() => stays || (shellState.rol = roles.find(hasRole)))
