import type { AccountFormState } from '@/client/platform/accounts/accountForms'
import { hasRole, isTrainer, onLogin, onLogout } from '@/client/platform/accounts/accounts'
import { reportActivity } from '@/client/platform/accounts/activity'
import { busy } from '@/client/platform/dialogs/busy'
import { prepareScreen, router } from '../router'
import { linkTo, type RouteGroup, type RouteName } from '../routes'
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

/** A sign-up that knew his address has sent him here with what he wants to buy. */
function purchase() {
  const { subdomain, product, addon } = router.currentRoute.value.query
  if (typeof subdomain !== 'string') return undefined
  const params = { subdomain }
  if (product) return { name: 'checkoutPay', params, query: { product } } as const
  return addon ? ({ name: 'checkoutPayAddon', params, query: { addon } } as const) : undefined
}

/** Runs after each account form that went well. */
export async function mySubmitFunc(state: AccountFormState): Promise<void> {
  if (state !== 'signIn') return
  reportActivity()
  if (isTrainer()) await router.push({ name: homeOfTrainers() })
  else if (hasRole('client')) await router.push(purchase() ?? { name: homeOfClients })
}

/** The controls that sign out keep in `rol` who it was. */
const loginOfRole =
  { professional: 'loginKorvana', collaborator: 'loginKorvana', client: 'loginClientsKorvana' } as const
/** A login can end without them, on another device: then nobody stays on a page that needs it. */
const loginOfGroup: Partial<Record<RouteGroup, RouteName>> = {
  loggedIn: 'loginKorvana',
  professionals: 'loginKorvana',
  clients: 'loginClientsKorvana',
}

function myLogoutFunc(): void {
  const role = shellState.rol
  const { group } = router.currentRoute.value.meta
  const name = role ? loginOfRole[role] : group && loginOfGroup[group]
  if (name) void busy(router.push(linkTo(name)))
}
onLogout(myLogoutFunc)
// Who signs out without a line needs it too.
onLogin(() => setTimeout(() => {
  const role = (['professional', 'collaborator', 'client'] as const).find(hasRole)
  if (role) prepareScreen(router.resolve({ name: loginOfRole[role] }).meta)
}, 3000))
