import {
  createRouter,
  createWebHistory,
  type RouteLocationNormalized,
  type RouteRecordRaw,
  START_LOCATION,
} from 'vue-router'
import { subdomainOf } from '@/both/rules'
import { account, hasRole, isSigningIn, isTrainer, rolesReady, userId } from '@/client/platform/accounts/accounts'
import { tieLayersTo } from '@/client/platform/dialogs/layers'
import { draftsReady } from '@/client/platform/drafts/kept'
import { rememberScrolling, scrollBehavior } from '@/client/platform/scroll'
import { settings } from '@/client/platform/settings'
import { awaitScreen, loadTemplate } from '@/client/platform/templates'
import { linkTo, paths, type RouteGroup, type RouteName, routeTable } from './routes'
import type { Drawn } from './routes.helper'
import { shellState } from './state'

declare module 'vue-router' {
  interface RouteMeta extends Partial<Drawn> {
    group?: RouteGroup
  }
}

/** Returns the route to which somebody is redirected, or undefined if the requested one is open to him. */
type Trigger = (to: RouteLocationNormalized) => RouteName | undefined

/** True for the screens of trainers. Those that trainers and clients share count as clients', who use them more. */
const isOfTrainers = ({ meta, name }: RouteLocationNormalized) =>
  meta.group === 'professionals' || /Professional|Manager/.test(String(name))

/** Returns the login page of the people for whom a screen is. */
export const loginFor = (to: RouteLocationNormalized) => (isOfTrainers(to) ? 'loginKorvana' : 'loginClientsKorvana')

const signedIn: Trigger = (to) => (userId.value || isSigningIn() ? undefined : loginFor(to))

const triggers: Record<RouteGroup, Trigger[]> = {
  exposed: [keepSubdomain, awayFromLogin],
  accounts: [],
  loggedIn: [signedIn],
  professionals: [signedIn, () => (isTrainer() ? undefined : 'loginKorvana')],
  clients: [signedIn, () => (hasRole('client') ? undefined : 'loginKorvana')],
}

/** Stores the brand of a public page: the one in its address, or that for which the page was built, or the host's. */
function keepSubdomain({ params, query }: RouteLocationNormalized): undefined {
  const built = settings.SUBDOMAIN === 'app' ? undefined : settings.SUBDOMAIN
  const named = params.subdomain || query.subdomain || built || location.hostname.split('.')[0]
  shellState.subdomain = subdomainOf(String(named))
}

const loginPages: unknown[] = ['loginKorvana', 'loginClientsKorvana', 'forgotPwdKorvana']

function awayFromLogin(to: RouteLocationNormalized): RouteName | undefined {
  return loginPages.includes(to.name) && account.value?.roles.length ? '/' : undefined
}

function home(): RouteName {
  if (hasRole('client')) return 'dashboardClient'
  return isTrainer() ? 'dashboardProfessional' : 'loginClientsKorvana'
}

/** The component of every route. It is empty, because the layouts render the screens themselves. */
const nothing = { render: () => null }

const groups = Object.entries(routeTable) as [RouteGroup, Record<string, readonly [string, Drawn]>][]
const routes = groups.flatMap(([group, table]) =>
  Object.entries(table).map(([name, [, drawn]]): RouteRecordRaw =>
    ({ name, path: paths[name]!, component: nothing, meta: { group, ...drawn } })))

export const router = createRouter({
  history: createWebHistory(),
  routes: [{ name: '/', path: '/', component: nothing }, ...routes],
  scrollBehavior,
})

rememberScrolling(router)
// Before any guard can redirect: a step back that closes a dialog leaves no screen.
tieLayersTo(router)

const loadScreen = ({ layout, content, bodyContent }: Partial<Drawn>) =>
  Promise.all([layout, content, bodyContent].map((name) => name && loadTemplate(name)))

/** Loads a screen that will soon be shown. Errors are reported only when it is shown. */
export const prepareScreen = (drawn: Partial<Drawn>): void => void loadScreen(drawn).catch(() => {})

router.beforeEach(async (to, from) => {
  // During a login it is not known yet whose home this is. Most people are clients.
  if (isSigningIn()) prepareScreen((to.name === '/' ? router.resolve({ name: 'dashboardClient' }) : to).meta)
  await Promise.all([rolesReady, draftsReady])
  if (to.name === '/') return linkTo(home())
  // People type a studio's name as it is on its sign. The address gets its usual spelling.
  const { name, params: { subdomain }, query, hash } = to
  const spelled = subdomain && subdomainOf(String(subdomain))
  if (spelled && spelled !== subdomain) return { ...linkTo(name, { subdomain: spelled }), query, hash, replace: true }
  // An unknown address leaves the current screen as it is, if there is one.
  if (to.name === 'notFound' && from !== START_LOCATION) return false
  const instead = placeInstead(to)
  if (instead) return instead
  // The current screen stays until the next one has loaded.
  await awaitScreen(String(to.name), loadScreen(to.meta))
  // The login may have ended meanwhile.
  return placeInstead(to) ?? true
})

function placeInstead(to: RouteLocationNormalized) {
  for (const trigger of triggers[to.meta.group!]) {
    const instead = trigger(to)
    // After the login the person goes on to the requested screen.
    if (instead) return { ...linkTo(instead), query: userId.value ? {} : { to: to.fullPath }, replace: true }
  }
}
