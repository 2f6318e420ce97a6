import type { Methods, Publications } from '@/server/declarations'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import type { TestPage, Unseen } from '../support'
import type { Own } from './people'

/** What an area's `samples.ts` is written with. */

export type { Own }

/**
 * A call as its rightful caller makes it. It is written for one set of people and made for several, so whatever text
 * comes out differently names something of theirs: each such text is replaced in turn by a stranger's.
 */
export interface Sample<Args extends readonly unknown[] = readonly unknown[]> {
  /** For whom it succeeds. Whoever no sample of the declaration names is refused; `visitor` admits everybody. */
  by: 'visitor' | 'member' | 'trainer' | 'owner' | 'collaborator' | 'client'
  args?: (own: Own) => Args | Promise<Args>
  /** Stores what the arguments do not name: a publication has to give something, and to have something to withhold. */
  given?: (own: Own) => Promise<unknown>
  /** What the caller has done on his page before. */
  before?: (page: TestPage, own: Own) => Promise<unknown>
  /** The same call for what is refused to him even among his own people: to remove what another of them has written. */
  never?: (own: Own) => Args | Promise<Args>
  /** Why a publication goes on giving what is removed. */
  outlives?: string
  /** Why a stranger's id is not refused. It still must do nothing to him and tell nothing of him. */
  ignores?: string
  /** Why anybody may name a stranger. All may then be told of him but his `secret`. */
  open?: string
  /** The collections in which an open method may write for that stranger. */
  writes?: ServerCollection[]
}

type Samples<Declared> = {
  [Name in keyof Declared]?: Declared[Name] extends { input?: infer Args extends readonly unknown[] }
    ? Sample<Unseen<Args>> | Sample<Unseen<Args>>[]
    : never
}

export type MethodSamples = Samples<Methods>
export type PublicationSamples = Samples<Publications>

/** What a `samples.ts` exports. */
export interface SamplesFile {
  methods?: Record<string, Sample | Sample[]>
  publications?: Record<string, Sample | Sample[]>
  /** Settings for the server. It may start a stand-in for an outside service, and end it with `afterAll`. */
  environment?: () => Record<string, string> | Promise<Record<string, string>>
}

/**
 * Something stored for a sample's people, once. `workout(own)` is kept from the rest of the team too;
 * `workout(own.team)` only from other teams.
 */
export function fixture<Made>(make: (own: Own) => Promise<Made>): (own: Own) => Promise<Made> {
  const made = new WeakMap<Own, Promise<Made>>()
  return (own) => {
    const stored = made.get(own) ?? make(own)
    made.set(own, stored)
    return stored
  }
}
