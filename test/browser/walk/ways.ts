import type { Page } from 'playwright-core'
import type { RouteName } from '@/imports/startup/client/routes'
import { emailOf, trainerEmails } from '@/server/demo/people'
import type { TestPage } from '../../server/support'

/** What an area says of its routes, in `test/browser/<area>/routes.ts`. Most routes need nothing. */
export type Ways = Partial<Record<RouteName, Way | Way[]>>

/** How the walk comes to a screen of the demonstration. It only looks: others use the same studio meanwhile. */
export interface Way {
  /** Who looks, unless it is the usual member of the route's group. */
  as?: Person
  /** Parts of the path. `clientId` is Marta's and `subdomain` the studio's unless given. */
  params?: Given<Record<string, string>>
  query?: Given<Record<string, string>>
  /** Persistent keys of the state that the screen expects, with their values. */
  state?: Given<Record<string, unknown>>
  /** For a screen that only another one opens: where to start, and what to do there. */
  from?: [start: RouteName, act: (page: Page) => Promise<unknown>]
  /** Where the route rightly sends this person instead. */
  leadsTo?: RouteName
  /** What can be pressed here, and on phones stands on another screen or is missing on purpose. */
  onlyAtDesks?: RegExp
  /** The screen shows a sign of loading that never ends here. */
  keepsLoading?: boolean
}

/** As it is, or looked up on a line of the person who looks; for a visitor, on one of Laura's. */
export type Given<Value> = Value | ((line: TestPage) => Promise<Value>)

export const people = {
  visitor: undefined,
  laura: trainerEmails.laura,
  diego: trainerEmails.diego,
  marta: emailOf({ name: 'Marta' }),
  javier: emailOf({ name: 'Javier' }),
}
export type Person = keyof typeof people

/** The id of a document that has to be there. */
export function idOf(found: { _id: string } | undefined): string {
  if (!found) throw new Error('The demonstration has no record for this route')
  return found._id
}
