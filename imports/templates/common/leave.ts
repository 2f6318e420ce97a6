import { hasRole } from '@/client/platform/accounts/accounts'
import { signOut } from '@/client/platform/accounts/signOut'
import { shellState } from '@/imports/startup/client/state'

const roles = ['professional', 'collaborator', 'client'] as const

/** "Cerrar sesión", for everybody. The login page of the role follows, unless the person is to stay on the page. */
export const leave = (stays = false): Promise<boolean> =>
  signOut(() => stays || (shellState.rol = roles.find(hasRole)))
