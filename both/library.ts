import type { LibraryItem } from '@/collections/library'
import { expectPictures, type LibraryUse } from './namedFiles'
import { ownRecord } from './ownRecord'
import { storedName } from './people'
import { Refusal, type Trainer } from './platform/caller'
import type { MutationContext } from './platform/mutation'
import { not, type Selector } from './platform/selector'
import type { Store, Stored } from './platform/store'
import { changedBy, expectOpened, ownChanges } from './platform/versions'

type Item = Partial<LibraryItem> & Pick<LibraryItem, '_id' | 'name'>

/** The fields of an item that a trainer writes. The others say whose it is. */
export type Content<T extends Item> = Omit<T, Exclude<keyof LibraryItem, 'name'>>

const notFound = () => new Refusal('No encontramos este elemento en tu librería.', 'recordGone')

/** The fields of an item that the lists of all libraries show. */
export const listed = ['name', 'owner', 'ownerName', 'team', 'public', 'removed', 'createdAt'] as const

/** Selects the items that a trainer may use: those of the team, and by default those of the shared catalogue. */
export const usable = ({ teamId }: Trainer, withCatalogue = true) =>
  ({
    removed: not(true),
    anyOf: withCatalogue ? [{ team: teamId }, { public: true }] : [{ team: teamId }],
  }) satisfies Selector<LibraryItem>

/** Finds the pictures in the items of a library. */
interface Illustrated<T extends Item> {
  use: LibraryUse
  picturesOf(item: T | Partial<Content<T>>): string[] | false | undefined
  /** Returns the pictures for lists, or nothing if the change does not concern them. */
  coverOf?(content: Partial<Content<T>>): LibraryItem['cover']
}

type Items<T extends Item> = Pick<Stored<T>, 'get'> & Omit<Stored<Item>, 'get'>

/** Makes a library's mutations. The team may copy its items and the catalogue's, but only an author changes them. */
export function library<T extends Item>(itemsOf: (db: Store) => Items<T>, illustrated?: Illustrated<T>) {
  const makeOwn = async (context: MutationContext) => ({
    _id: context.newId(),
    owner: context.caller.trainerId,
    ownerName: storedName(await ownRecord(context)),
    team: context.caller.teamId,
    public: false,
    removed: false,
    createdAt: context.at,
    ...changedBy(context),
  })

  async function checkPictures(context: MutationContext, content: Partial<Content<T>>, id?: string): Promise<void> {
    const named = illustrated?.picturesOf(content) || []
    if (!illustrated || !named.length) return
    const stored = id ? await itemsOf(context.db).get(id) : undefined
    await expectPictures(context, illustrated.use, named, { kept: stored && illustrated.picturesOf(stored) })
  }

  function covered<Given extends Partial<Content<T>>>(content: Given): Given {
    const cover = illustrated?.coverOf?.(content)
    return cover ? { ...content, cover } : content
  }

  async function change(
    context: MutationContext,
    id: string,
    fields: object,
    { evenShared = false, opened }: { evenShared?: boolean; opened?: string | object } = {},
  ): Promise<void> {
    const changed = await itemsOf(context.db).update(id, (item) => {
      const isHis = item.owner === context.caller.trainerId && (evenShared || !item.public)
      if (!isHis) throw new Refusal('Solo puedes cambiar lo que has creado tú.')
      if (item.removed && !('removed' in fields)) throw notFound()
      if (typeof opened === 'string') expectOpened(item, opened)
      const changes = typeof opened === 'object' ? ownChanges(item, fields, opened) : fields
      Object.assign(item, changes, changedBy(context))
    })
    if (!changed) throw notFound()
  }

  return {
    /** Returns the id of the new item. */
    async add(context: MutationContext, content: Content<T>): Promise<string> {
      await checkPictures(context, content)
      return (await itemsOf(context.db).insert({ ...covered(content), ...(await makeOwn(context)) }))._id
    },

    /**
     * Changes an item without overwriting newer changes. `opened` is what the editor was opened with: the item's
     * version, or its content, and then only the fields that differ from it are saved.
     */
    async update(
      context: MutationContext, content: Partial<Content<T>>, id: string, opened?: string | Partial<Content<T>>,
    ): Promise<void> {
      await checkPictures(context, content, id)
      await change(context, id, covered(content), { opened })
    },

    remove: (context: MutationContext, id: string) => change(context, id, { removed: true }),

    /** Removes an item, even if its author has put it into the shared catalogue. */
    withdraw: (context: MutationContext, id: string) => change(context, id, { removed: true }, { evenShared: true }),

    /** Returns the id of the copy. */
    async copy(context: MutationContext, id: string): Promise<string> {
      const source = await itemsOf(context.db).get(id)
      if (!source || source.removed || !(source.public || source.team === context.caller.teamId)) throw notFound()
      const copy = { ...source, ...(await makeOwn(context)), name: `${source.name} - copia` }
      return (await itemsOf(context.db).insert(copy))._id
    },
  }
}
