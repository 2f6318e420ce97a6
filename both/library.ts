import type { LibraryItem } from '@/collections/library'
import { now } from '@/collections/types'
import { expectPictures, type LibraryUse } from './namedFiles'
import { ownRecord } from './ownRecord'
import { fullName } from './people'
import { Refusal, type Trainer } from './platform/caller'
import type { Body } from './platform/mutation'
import { not, type Selector } from './platform/selector'
import type { Store, Stored } from './platform/store'
import { expectUnchanged } from './platform/versions'

type Item = Partial<LibraryItem> & Pick<LibraryItem, '_id' | 'name'>

/** What a trainer writes of an item; the rest says whose it is. */
export type Content<T extends Item> = Omit<T, Exclude<keyof LibraryItem, 'name'>>

const notFound = () => new Refusal('No encontramos este elemento en tu librería.')

/** What every list of a library shows of an item. */
export const listed = ['name', 'owner', 'ownerName', 'team', 'public', 'removed', 'createdAt'] as const

/** What a trainer may use: the items of his team, and those of the shared catalogue unless he leaves them out. */
export const usable = ({ teamId }: Trainer, withCatalogue = true) =>
  ({
    removed: not(true),
    anyOf: withCatalogue ? [{ team: teamId }, { public: true }] : [{ team: teamId }],
  }) satisfies Selector<LibraryItem>

/** The pictures that the items of a library name. */
interface Illustrated<T extends Item> {
  use: LibraryUse
  picturesOf(item: T | Partial<Content<T>>): string[] | false | undefined
}

type Items<T extends Item> = Pick<Stored<T>, 'get'> & Omit<Stored<Item>, 'get'>

/** The team may copy its items and those of the shared catalogue; only its author changes an item. */
export function library<T extends Item>(itemsOf: (db: Store) => Items<T>, illustrated?: Illustrated<T>) {
  const makeOwn = async (body: Body) => ({
    _id: body.newId(),
    owner: body.caller.trainerId,
    ownerName: fullName(await ownRecord(body)),
    team: body.caller.teamId,
    public: false,
    removed: false,
    createdAt: now(),
    updatedAt: now(),
  })

  async function checkPictures(body: Body, content: Partial<Content<T>>, id?: string): Promise<void> {
    const named = illustrated?.picturesOf(content) || []
    if (!illustrated || !named.length) return
    const stored = id ? await itemsOf(body.db).get(id) : undefined
    await expectPictures(body, illustrated.use, named, { kept: stored && illustrated.picturesOf(stored) })
  }

  async function change(
    { db, caller }: Body,
    id: string,
    fields: object,
    { evenShared = false, opened }: { evenShared?: boolean; opened?: string } = {},
  ): Promise<void> {
    const changed = await itemsOf(db).update(id, (item) => {
      const isHis = item.owner === caller.trainerId && (evenShared || !item.public)
      if (!isHis) throw new Refusal('Solo puedes cambiar lo que has creado tú.')
      if (item.removed) throw notFound()
      expectUnchanged(item.updatedAt, opened)
      Object.assign(item, fields, { updatedAt: now() })
    })
    if (!changed) throw notFound()
  }

  return {
    /** Gives the id of the new item. */
    async add(body: Body, content: Content<T>): Promise<string> {
      await checkPictures(body, content)
      return (await itemsOf(body.db).insert({ ...content, ...(await makeOwn(body)) }))._id
    },

    /** The date of change of the version that was `opened` keeps a later one from being replaced. */
    async update(body: Body, content: Partial<Content<T>>, id: string, opened?: string): Promise<void> {
      await checkPictures(body, content, id)
      await change(body, id, content, { opened })
    },

    remove: (body: Body, id: string) => change(body, id, { removed: true }),

    /** Removes an item, also one that its author has in the shared catalogue. */
    withdraw: (body: Body, id: string) => change(body, id, { removed: true }, { evenShared: true }),

    /** Gives the id of the copy. */
    async copy(body: Body, id: string): Promise<string> {
      const source = await itemsOf(body.db).get(id)
      if (!source || source.removed || !(source.public || source.team === body.caller.teamId)) throw notFound()
      const copy = { ...source, ...(await makeOwn(body)), name: `${source.name} - copia` }
      return (await itemsOf(body.db).insert(copy))._id
    },
  }
}
