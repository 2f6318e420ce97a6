import type { Login } from '@/client/platform/connection/serverConnection'
import { paths, type RouteGroup, type RouteName, routeTable } from '@/imports/startup/client/routes'
import { type TestPage, testPage } from '../../server/support'
import { demo, password } from '../support'
import type { Walker } from './walker'
import { type Given, idOf, people, type Person, type Way, type Ways } from './ways'

/** Lists a visit to every route of the table by a member of its audience, so that no screen can be forgotten. */

/** The studio that is visited. */
export const studio = { address: demo }

const usualMember: Record<RouteGroup, Person> = {
  exposed: 'visitor',
  accounts: 'visitor',
  loggedIn: 'laura',
  professionals: 'laura',
  clients: 'marta',
}

const waysOfAreas = Object.values(import.meta.glob<Ways>('../*/routes.ts', { eager: true, import: 'default' }))

export interface Visit extends Way {
  name: RouteName
  as: Person
}

const groups = Object.entries(routeTable) as [RouteGroup, object][]
export const visits = groups.flatMap(([group, routes]) => Object.keys(routes).flatMap((key) => {
  const name = key as RouteName
  const ways = waysOfAreas.flatMap((area) => area[name] ?? [])
  return (ways.length ? ways : [{}]).map((way): Visit => ({ ...way, as: way.as ?? usualMember[group], name }))
}))

/** Follows a visit until its screen is shown, and returns the route of that screen. */
export async function travel(walker: Walker, visit: Visit): Promise<RouteName> {
  const { page } = walker
  const [start = visit.name, act] = visit.from ?? []
  const address = await addressOf(start, visit)

  if (visit.state) {
    await page.addInitScript((state) => {
      if (window !== top) return
      for (const [key, value] of Object.entries(state)) localStorage.setItem(`state.${key}`, JSON.stringify(value))
    }, await valueOf(visit.state, visit))
    await page.goto(address)
  } else {
    await walker.go(address)
  }
  if (act) {
    await walker.arriveAt(start)
    await act(page)
  }
  const end = visit.leadsTo ?? visit.name
  await walker.arriveAt(end)
  if (!visit.keepsLoading) await walker.finishLoading()
  return end
}

export async function addressOf(name: RouteName, visit: Visit): Promise<string> {
  const params: Record<string, string> = { subdomain: 'vidal', ...await valueOf(visit.params, visit) }
  if (paths[name]!.includes(':clientId')) params.clientId ??= await martasId()
  const path = paths[name]!.replace(/:(\w+)(\(.*\)\*)?/g, (_, param: string) => {
    if (!params[param]) throw new Error(`Give ${param} of ${name} in test/browser/<area>/routes.ts`)
    return params[param]
  })
  const query = String(new URLSearchParams(await valueOf(visit.query, visit)))
  return query ? `${path}?${query}` : path
}

export async function valueOf<Value>(
  given: Given<Record<string, Value>> = {}, { as }: Visit,
): Promise<Record<string, Value>> {
  return typeof given === 'function' ? given(await lineOf(people[as] ?? people.laura)) : given
}

const lines = new Map<string, Promise<TestPage & { login: Login }>>()

/** Returns the person's login, which is one for all screens of a file: an account keeps only its newest logins. */
export async function loginOf(person: Person): Promise<Login | undefined> {
  const email = people[person]
  return email ? (await lineOf(email)).login : undefined
}

export async function closeLines(): Promise<void> {
  for (const line of lines.values()) (await line).close()
  lines.clear()
}

function lineOf(email: string): Promise<TestPage & { login: Login }> {
  if (!lines.has(email)) {
    const line = testPage(studio)
    lines.set(email, line.signIn(email, password).then((login) => ({ ...line, login })))
  }
  return lines.get(email)!
}

async function martasId(): Promise<string> {
  const line = await lineOf(people.laura)
  await line.subscribe('allClientsIncludingArchivedOnlyPersonalData')
  return idOf(line.cache.collection('clients').findOne(({ personalData }) => personalData.name === 'Marta'))
}
