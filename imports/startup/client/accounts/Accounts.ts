import type { AccountFormState } from '@/client/platform/accounts/accountForms'
import { hasRole, isTrainer, onLogin, onLogout } from '@/client/platform/accounts/accounts'
import { busy } from '@/client/platform/dialogs/busy'
import { loginFor, prepareScreen, router } from '../router'
import { linkTo } from '../routes'
import { shellState } from '../state'

/** Where people go after signing in and after signing out. */

const phoneWidth = 600
const homeOfTrainers = () => (innerWidth < phoneWidth ? 'clients' : 'dashboardProfessional')
const homeOfClients = 'dashboardClient'

/**
 * While the server looks at a password, the screen behind it loads: trainers and clients have login pages of their own.
 */
export function prepareHome(): void {
  const isForClients = router.currentRoute.value.name === 'loginClientsKorvana'
  prepareScreen(router.resolve({ name: isForClients ? homeOfClients : homeOfTrainers() }).meta)
}

/** The address that has led to the login page: a screen for members, or what somebody with an account is buying. */
function asked(): string | undefined {
  const { to } = router.currentRoute.value.query
  return typeof to === 'string' && /^\/(?!\/)/.test(to) ? to : undefined
}

/** Runs after each account form that went well. */
export async function mySubmitFunc(state: AccountFormState): Promise<void> {
  if (state !== 'signIn') return
  if (isTrainer()) await router.push(asked() ?? { name: homeOfTrainers() })
  else if (hasRole('client')) await router.push(asked() ?? { name: homeOfClients })
}

/** The controls that sign out keep in `rol` who it was. */
const loginOfRole =
  { professional: 'loginKorvana', collaborator: 'loginKorvana', client: 'loginClientsKorvana' } as const

function myLogoutFunc(): void {
  const role = shellState.rol
  if (role) return void busy(router.push(linkTo(loginOfRole[role])))
  // A login can end without them, on another device: then nobody stays on a page that needs it.
  const here = router.currentRoute.value
  const needsLogin = !['exposed', 'accounts', undefined].includes(here.meta.group)
  if (needsLogin) void busy(router.push({ name: loginFor(here), query: { to: here.fullPath } }))
}
onLogout(myLogoutFunc)
// Who signs out offline needs it too.
onLogin(() => setTimeout(() => {
  const role = (['professional', 'collaborator', 'client'] as const).find(hasRole)
  if (role) prepareScreen(router.resolve({ name: loginOfRole[role] }).meta)
}, 3000))
