import type { Cache } from '@/client/platform/connection/cache'
import type { CollectionName, Documents } from '@/collections/documents'
import type { Methods, Publications } from '@/server/declarations'
import type { ServerDocuments } from '@/server/platform/database/documents/types'
import type { ServerStore } from '@/server/platform/database/store'
import type { Method, Publication } from '@/server/platform/declare'
import type { Server } from '@/server/server'
import type { Device } from './device'
import type { Entry } from './diary'

/** What people do in the storm. Each area says so in a file of `acts/`. */

export type Args<N extends keyof Methods> = Methods[N] extends Method<infer I, unknown> ? I : never
type Given<N extends keyof Publications> = Publications[N] extends Publication<infer I> ? I : never

export interface Person {
  name: string
  part: 'owner' | 'collaborator' | 'client'
  /** Of the record. */
  id: string
  accountId: string
}

/** Reads a collection, of the store as of a page. */
export type Read = <K extends CollectionName>(name: K) => Documents[K][]

/** Where things of one kind lie, in the store as on a page, and who may see each. Pages may know less of it. */
export interface Place<Thing extends object = object> {
  find(read: Read): Thing[]
  isFor(thing: Thing, person: Person, reaches: (clientId: string) => boolean): boolean
}

export const place = <Thing extends object = never>(
  find: Place<Thing>['find'], isFor: Place<Thing>['isFor'],
): Place => ({ find, isFor } as Place)

/** What is pressed, and what it leaves once it is confirmed. What is refused must leave nothing. */
export interface Deed {
  name: keyof Methods
  args: readonly unknown[]
  /** Its mark is in the things of this place, in so many of them. */
  in?: Place
  times?: number
  /** What this device writes there later takes its place. */
  over?: string
  /** A text that the page shows. Whoever else writes in its place at the same moment has to be told. */
  replaces?: string
  /** A thing as the page shows it, which is then gone. */
  removes?: { _id?: string; id?: string }
  /** The id of what it has completed: that stays, or comes back, where somebody removes it. */
  keeps?: string
}

export const deed = <N extends keyof Methods>(
  name: N, args: Args<N>, leaves: Omit<Deed, 'name' | 'args'> = {},
): Deed => ({ name, args, ...leaves })

/** Whoever does something, with what he has at hand. */
export interface Doer {
  me: Person
  device: Device
  /** What his page shows. */
  read: Read
  cache: Cache
  /** Of this press alone. The ids of what it makes begin with it, and people write it into their texts. */
  mark: string
  luck(): number
  oneOf<T>(choice: readonly T[]): T | undefined
  /** A client of his; for a client herself. */
  client: Person
  /** The trainer himself; for a client one of hers. */
  trainer: Person
  people: readonly Person[]
  /** Presses what comes before the deed, and gives the answer, or nothing where it is refused. */
  ask(step: string, deed: Deed): Promise<unknown>
  /** For what the device goes on with by itself, such as sending a file: the storm does not end before it. */
  meanwhile(work: Promise<unknown>): void
}

export interface Act {
  by: readonly Person['part'][]
  /** Nothing where the page lacks what this takes. It may wait for something, such as an upload. */
  does(doer: Doer): Deed | undefined | Promise<Deed | undefined>
  /** What people are really told here now and then. */
  refusals?: RegExp
}

export type Subscription = { [N in keyof Publications]: [name: N, args: Given<N>] }[keyof Publications]

export type Stored = { [K in keyof ServerDocuments]: ServerDocuments[K][] }

export interface StormArea {
  acts: Record<string, Act>
  /** Settings of the servers. */
  environment?: Record<string, string>
  /** What its screens subscribe to. */
  screens?(me: Person, people: readonly Person[]): Subscription[]
  /** Stores what there is before the storm. */
  begin?(db: ServerStore, people: readonly Person[]): Promise<void>
  /** What has to be so in the end beside what each press says: it throws where it is not. */
  end?(
    all: Stored, people: readonly Person[], server: Server, entries: readonly Entry[],
  ): Promise<void> | void
}

export const clientsOf = ({ part, id }: Person, people: readonly Person[]): Person[] =>
  people.filter((person) => person.part === 'client' && (part !== 'client' || person.id === id))
