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

/** Where somebody must go instead, or nothing when the route is open to him. */
type Trigger = (to: RouteLocationNormalized) => RouteName | undefined

/** What trainers and clients share is mostly read by clients, but for these. */
const isOfTrainers = ({ meta, name }: RouteLocationNormalized) =>
  meta.group === 'professionals' || /Professional|Manager/.test(String(name))

/** The login page of those for whom a screen is. */
export const loginFor = (to: RouteLocationNormalized) => (isOfTrainers(to) ? 'loginKorvana' : 'loginClientsKorvana')

const signedIn: Trigger = (to) => (userId.value || isSigningIn() ? undefined : loginFor(to))

const triggers: Record<RouteGroup, Trigger[]> = {
  exposed: [keepSubdomain, awayFromLogin],
  accounts: [],
  loggedIn: [signedIn],
  professionals: [signedIn, () => (isTrainer() ? undefined : 'loginKorvana')],
  clients: [signedIn, () => (hasRole('client') ? undefined : 'loginKorvana')],
}

/** The brand of a public page: the one that its address names, or that the page was built for, or that of the host. */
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

/** The layouts draw the regions themselves, so a route needs no component of its own. */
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
// Before anything leads elsewhere: a Back that closes a dialog leaves no screen.
tieLayersTo(router)

const loadScreen = ({ layout, content, bodyContent }: Partial<Drawn>) =>
  Promise.all([layout, content, bodyContent].map((name) => name && loadTemplate(name)))

/** Loads a screen that is about to be shown; whoever then shows it learns whether that went well. */
export const prepareScreen = (drawn: Partial<Drawn>): void => void loadScreen(drawn).catch(() => {})

router.beforeEach(async (to, from) => {
  // Whose home it is, the server has yet to say: most people are clients.
  if (isSigningIn()) prepareScreen((to.name === '/' ? router.resolve({ name: 'dashboardClient' }) : to).meta)
  await Promise.all([rolesReady, draftsReady])
  if (to.name === '/') return linkTo(home())
  // Whoever types a studio's name writes it as on its sign.
  const { name, params: { subdomain }, query, hash } = to
  const spelled = subdomain && subdomainOf(String(subdomain))
  if (spelled && spelled !== subdomain) return { ...linkTo(name, { subdomain: spelled }), query, hash, replace: true }
  // An unknown address leaves the screen as it is, if there is one.
  if (to.name === 'notFound' && from !== START_LOCATION) return false
  const instead = placeInstead(to)
  if (instead) return instead
  // The screen shown stays until the next one is there.
  await awaitScreen(String(to.name), loadScreen(to.meta))
  // Meanwhile the login may have ended.
  return placeInstead(to) ?? true
})

function placeInstead(to: RouteLocationNormalized) {
  for (const trigger of triggers[to.meta.group!]) {
    const instead = trigger(to)
    // Whoever signs in there goes on to what he has asked for.
    if (instead) return { ...linkTo(instead), query: userId.value ? {} : { to: to.fullPath }, replace: true }
  }
}
