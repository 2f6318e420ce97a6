import type { AccountFormState } from '@/client/platform/accounts/accountForms'
import { hasRole, isTrainer, onLogin, onLogout } from '@/client/platform/accounts/accounts'
import { busy } from '@/client/platform/dialogs/busy'
import { loginFor, prepareScreen, router } from '../router'
import { linkTo } from '../routes'
import { shellState } from '../state'

/** The screens that open after signing in and after signing out. */

const phoneWidth = 600
const homeOfTrainers = () => (innerWidth < phoneWidth ? 'clients' : 'dashboardProfessional')
const homeOfClients = 'dashboardClient'

/** Loads the home screen while the server checks a password. The login page tells whose home it will be. */
export function prepareHome(): void {
  const isForClients = router.currentRoute.value.name === 'loginClientsKorvana'
  prepareScreen(router.resolve({ name: isForClients ? homeOfClients : homeOfTrainers() }).meta)
}

/** Returns the address that led to the login page: a screen for members, or what somebody with an account is buying. */
function asked(): string | undefined {
  const { to } = router.currentRoute.value.query
  return typeof to === 'string' && /^\/(?!\/)/.test(to) ? to : undefined
}

/** Called after each successful account form. */
export async function mySubmitFunc(state: AccountFormState): Promise<void> {
  if (state !== 'signIn') return
  if (isTrainer()) await router.push(asked() ?? { name: homeOfTrainers() })
  else if (hasRole('client')) await router.push(asked() ?? { name: homeOfClients })
}

/** The login page of each role. The controls for signing out store the role in `rol`. */
const loginOfRole =
  { professional: 'loginKorvana', collaborator: 'loginKorvana', client: 'loginClientsKorvana' } as const

function myLogoutFunc(): void {
  const role = shellState.rol
  if (role) return void busy(router.push(linkTo(loginOfRole[role])))
  // A login can also end without these controls, as by another device. Then nobody stays on a page that needs it.
  const here = router.currentRoute.value
  const needsLogin = !['exposed', 'accounts', undefined].includes(here.meta.group)
  if (needsLogin) void busy(router.push({ name: loginFor(here), query: { to: here.fullPath } }))
}
onLogout(myLogoutFunc)
// Loads the login page early, since it is also needed after signing out offline.
onLogin(() => setTimeout(() => {
  const role = (['professional', 'collaborator', 'client'] as const).find(hasRole)
  if (role) prepareScreen(router.resolve({ name: loginOfRole[role] }).meta)
}, 3000))
