import type { LibraryItem } from '@/collections/library'
import { now } from '@/collections/types'
import type { Body } from './body'
import { Refusal } from './caller'
import { ownRecord } from './ownRecord'
import { fullName } from './people'
import type { Store, Stored } from './store'

type Item = Partial<LibraryItem> & Pick<LibraryItem, '_id' | 'name'>

/** What a trainer writes of an item; the rest says whose it is. */
export type Content<T extends Item> = Omit<T, Exclude<keyof LibraryItem, 'name'>>

const notFound = () => new Refusal('No encontramos este elemento en tu librería.')

/** The team may copy its items and those of the shared catalogue; only its author changes an item. */
export function library<T extends Item>(itemsOf: (db: Store) => Stored<Item>) {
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

  async function change({ db, caller }: Body, id: string, fields: object): Promise<void> {
    const changed = await itemsOf(db).update(id, (item) => {
      if (item.owner !== caller.trainerId || item.public) throw new Refusal('Solo puedes cambiar lo que has creado tú.')
      Object.assign(item, fields, { updatedAt: now() })
    })
    if (!changed) throw notFound()
  }

  return {
    async add(body: Body, content: Content<T>): Promise<void> {
      await itemsOf(body.db).insert({ ...content, ...(await makeOwn(body)) })
    },

    update: (body: Body, content: Partial<Content<T>>, id: string) => change(body, id, content),

    remove: (body: Body, id: string) => change(body, id, { removed: true }),

    /** Gives the id of the copy. */
    async copy(body: Body, id: string): Promise<string> {
      const source = await itemsOf(body.db).get(id)
      if (!source || source.removed || !(source.public || source.team === body.caller.teamId)) throw notFound()
      const copy = { ...source, ...(await makeOwn(body)), name: `${source.name} - copia` }
      return (await itemsOf(body.db).insert(copy))._id
    },
  }
}
