import type { Methods, Publications } from '@/server/declarations'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import type { TestPage, Unseen } from '../support'
import type { Own } from './people'

/** Types and helpers for the `samples.ts` of the areas. */

export type { Own }

/**
 * A call by somebody who may make it, created for several sets of people. Texts that differ between these belong to
 * somebody, and each of them is replaced in turn by a stranger's.
 */
export interface Sample<Args extends readonly unknown[] = readonly unknown[]> {
  /** The people for whom the call succeeds: everybody for `visitor`. People whom no sample names must be refused. */
  by: 'visitor' | 'member' | 'trainer' | 'owner' | 'collaborator' | 'client'
  args?: (own: Own) => Args | Promise<Args>
  /** Stores what the arguments do not name. A publication needs something to send, and something to withhold. */
  given?: (own: Own) => Promise<unknown>
  /** Prepares the caller's page for the call. */
  before?: (page: TestPage, own: Own) => Promise<unknown>
  /** The arguments of a call that is refused even among his own people, such as removing what a colleague wrote. */
  never?: (own: Own) => Args | Promise<Args>
  /** The reason why a publication still sends what was removed. */
  outlives?: string
  /** The reason why the id of a stranger is not refused. The call still must not change or reveal anything of his. */
  ignores?: string
  /** The reason why anybody may name a stranger. The answer may then have everything about him but his `secret`. */
  open?: string
  /** The collections in which an `open` method may write for that stranger. */
  writes?: ServerCollection[]
}

type Samples<Declared> = {
  [Name in keyof Declared]?: Declared[Name] extends { input?: infer Args extends readonly unknown[] }
    ? Sample<Unseen<Args>> | Sample<Unseen<Args>>[]
    : never
}

export type MethodSamples = Samples<Methods>
export type PublicationSamples = Samples<Publications>

/** The exports of a `samples.ts`. */
export interface SamplesFile {
  methods?: Record<string, Sample | Sample[]>
  publications?: Record<string, Sample | Sample[]>
  /** Returns settings for the server. May start a stand-in for an outside service, which it ends with `afterAll`. */
  environment?: () => Record<string, string> | Promise<Record<string, string>>
}

/**
 * Returns a function that stores something for a sample's people, only once. The result of `workout(own)` is hidden
 * from the rest of their team, too, and that of `workout(own.team)` only from other teams.
 */
export function fixture<Made>(make: (own: Own) => Promise<Made>): (own: Own) => Promise<Made> {
  const made = new WeakMap<Own, Promise<Made>>()
  return (own) => {
    const stored = made.get(own) ?? make(own)
    made.set(own, stored)
    return stored
  }
}
