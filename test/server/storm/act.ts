import type { Cache } from '@/client/platform/connection/cache'
import type { CollectionName, Documents } from '@/collections/documents'
import type { Methods, Publications } from '@/server/declarations'
import type { ServerDocuments } from '@/server/platform/database/documents/types'
import type { ServerStore } from '@/server/platform/database/store'
import type { Method, Publication } from '@/server/platform/declare'
import type { Server } from '@/server/server'
import type { Device } from './device'
import type { Entry } from './diary'

/** The actions of people in the storm test. Each area has its own in a file of `acts/`. */

export type Args<N extends keyof Methods> = Methods[N] extends Method<infer I, unknown> ? I : never
type Given<N extends keyof Publications> = Publications[N] extends Publication<infer I> ? I : never

export interface Person {
  name: string
  part: 'owner' | 'collaborator' | 'client'
  /** The id of the person's record. */
  id: string
  accountId: string
}

/** Reads a collection of the database or of a page. */
export type Read = <K extends CollectionName>(name: K) => Documents[K][]

/** Finds things of one kind, in the database or on a page, and tells who may see them. Pages may have fewer fields. */
export interface Place<Thing extends object = object> {
  find(read: Read): Thing[]
  isFor(thing: Thing, person: Person, reaches: (clientId: string) => boolean): boolean
}

export const place = <Thing extends object = never>(
  find: Place<Thing>['find'], isFor: Place<Thing>['isFor'],
): Place => ({ find, isFor } as Place)

/** A call, and what it leaves once it is confirmed. A refused call has to leave nothing. */
export interface Deed {
  name: keyof Methods
  args: readonly unknown[]
  /** Finds the things that contain the mark of the call afterwards. `times` is their number. */
  in?: Place
  times?: number
  /** A name for the written text. A later call from the same device with this name replaces it. */
  over?: string
  /** The text that is replaced, as the page shows it. If two people replace the same one at once, one is refused. */
  replaces?: string
  /** The thing that is removed, as the page shows it. */
  removes?: { _id?: string; id?: string }
  /** The id of the completed thing, which stays or comes back if somebody removes it. */
  keeps?: string
}

export const deed = <N extends keyof Methods>(
  name: N, args: Args<N>, leaves: Omit<Deed, 'name' | 'args'> = {},
): Deed => ({ name, args, ...leaves })

/** The person who does something, and what he can use for it. */
export interface Doer {
  me: Person
  device: Device
  /** Reads what the person's page shows. */
  read: Read
  cache: Cache
  /** The unique mark of this action. The ids of what it creates begin with it, and people write it into their texts. */
  mark: string
  luck(): number
  oneOf<T>(choice: readonly T[]): T | undefined
  /** One of the trainer's clients, or the client herself. */
  client: Person
  /** The trainer himself, or one of the client's trainers. */
  trainer: Person
  people: readonly Person[]
  /** Makes a call that comes before the deed. Returns the answer, or nothing if it is refused. */
  ask(step: string, deed: Deed): Promise<unknown>
  /** Registers background work of the device, such as sending a file. The storm waits for it at the end. */
  meanwhile(work: Promise<unknown>): void
}

export interface Act {
  by: readonly Person['part'][]
  /** Returns nothing if the page lacks what this needs. May wait for something, such as an upload. */
  does(doer: Doer): Deed | undefined | Promise<Deed | undefined>
  /** Refusals that may happen here now and then. */
  refusals?: RegExp
}

export type Subscription = { [N in keyof Publications]: [name: N, args: Given<N>] }[keyof Publications]

export type Stored = { [K in keyof ServerDocuments]: ServerDocuments[K][] }

export interface StormArea {
  acts: Record<string, Act>
  /** Settings of the servers. */
  environment?: Record<string, string>
  /** Returns the subscriptions of its screens. */
  screens?(me: Person, people: readonly Person[]): Subscription[]
  /** Stores what is there before the storm. */
  begin?(db: ServerStore, people: readonly Person[]): Promise<void>
  /** Throws an error if something is wrong at the end that the deeds themselves do not describe. */
  end?(
    all: Stored, people: readonly Person[], server: Server, entries: readonly Entry[],
  ): Promise<void> | void
}

export const clientsOf = ({ part, id }: Person, people: readonly Person[]): Person[] =>
  people.filter((person) => person.part === 'client' && (part !== 'client' || person.id === id))
