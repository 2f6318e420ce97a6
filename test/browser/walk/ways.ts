import type { Page } from 'playwright-core'
import type { RouteName } from '@/imports/startup/client/routes'
import { emailOf, trainerEmails } from '@/server/demo/people'
import type { TestPage } from '../../server/support'

/** Describes an area's routes for the tests, in `test/browser/<area>/routes.ts`. Most routes need no description. */
export type Ways = Partial<Record<RouteName, Way | Way[]>>

/** The way to a screen of the demonstration. It must not change anything, since others use the same studio. */
export interface Way {
  /** The person who opens the screen. By default the usual member of the route's group. */
  as?: Person
  /** Parts of the path. By default `clientId` is Marta's and `subdomain` is the studio's. */
  params?: Given<Record<string, string>>
  query?: Given<Record<string, string>>
  /** Persistent keys of the state that the screen expects, with their values. */
  state?: Given<Record<string, unknown>>
  /** For a screen that only another one opens: the route to start at, and what to do there. */
  from?: [start: RouteName, act: (page: Page) => Promise<unknown>]
  /** The route to which this person is redirected. */
  leadsTo?: RouteName
  /** The names of controls that phones have on another screen, or lack on purpose. */
  onlyAtDesks?: RegExp
  /** True if the screen shows a sign of loading that never ends here. */
  keepsLoading?: boolean
}

/** A value, or a function that looks it up on the person's own connection, or on Laura's for a visitor. */
export type Given<Value> = Value | ((line: TestPage) => Promise<Value>)

export const people = {
  visitor: undefined,
  laura: trainerEmails.laura,
  diego: trainerEmails.diego,
  marta: emailOf({ name: 'Marta' }),
  javier: emailOf({ name: 'Javier' }),
}
export type Person = keyof typeof people

/** Returns the id of a document that has to exist. */
export function idOf(found: { _id: string } | undefined): string {
  if (!found) throw new Error('The demonstration has no record for this route')
  return found._id
}
