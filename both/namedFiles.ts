import type { FileCollectionName, ImageMeta } from '@/collections/files'
import type { Document } from '@/collections/types'
import { Refusal, type Trainee, type Trainer } from './platform/caller'
import { containing, oneOf, type Selector } from './platform/selector'
import type { Store } from './platform/store'

/**
 * Checks the files that a record refers to. Each must have been uploaded for this use, and belong to the same client,
 * sender or team as the record. A picture may still be uploading: until it has arrived, no page receives it.
 */

type PictureUse = NonNullable<ImageMeta['type']>

/** Files that are still uploading, with the records that they will get. Only the server has them. */
interface Announcing {
  uploads?: { find(selector: Selector<Announced>): Promise<Announced[]> }
}
interface Announced extends Document {
  collection: FileCollectionName
  file: { meta: ImageMeta }
}

/** The context of a mutation, or of any other method. */
interface Naming {
  db: Store & Announcing
  caller: Trainer | Trainee
  isOptimistic?: boolean
}

interface Known {
  /** The client to whom the pictures must belong. Whether the caller has access to the client is not checked here. */
  clientId?: string
  /** The pictures that the record has already. These may stay. */
  kept?: Ids
}

type Ids = readonly (string | false | undefined)[] | false | undefined

const libraryOf = { exercisePhoto: 'exercises', recipePhoto: 'recipes' } as const
export type LibraryUse = keyof typeof libraryOf
export const isOfLibrary = (use: string | undefined): use is LibraryUse => !!use && use in libraryOf

/** True for a picture in the shared catalogue. It belongs to no team, so it is looked up in the catalogue's items. */
export const isOfCatalogue = async (db: Store, use: LibraryUse, id: string): Promise<boolean> =>
  !!(await db[libraryOf[use]].findOne({ public: true, images: containing(id) }))

/**
 * Refuses pictures that were uploaded for another use, or belong to somebody else. In a library they must belong to the
 * team or to the catalogue, elsewhere to the client with `clientId`, or without one to the caller.
 */
export async function expectPictures(naming: Naming, use: PictureUse, ids: Ids, known: Known = {}): Promise<void> {
  const { db, caller, isOptimistic } = naming
  const added = [...new Set(ids || [])].flatMap((id) => (!id || (known.kept || []).includes(id) ? [] : id))
  if (isOptimistic || !added.length) return
  const clientId = known.clientId ?? (caller.kind === 'client' ? caller.clientId : undefined)

  async function fits(id: string, meta: ImageMeta): Promise<boolean> {
    if (meta.type !== use) return false
    if (isOfLibrary(use)) return meta.team === caller.teamId || isOfCatalogue(db, use, id)
    return clientId ? meta.clientId === clientId : !meta.clientId && meta.professionalId === recordOf(caller)
  }

  const arrived = await db.Images.find({ _id: oneOf(added) })
  const others = added.filter((id) => !arrived.some(({ _id }) => _id === id))
  const announced = (others.length && await db.uploads?.find({ _id: oneOf(others), collection: 'Images' })) || []
  const pictures = [...arrived, ...announced.map(({ _id, file }) => ({ _id, meta: file.meta }))]
  const notFound = () => new Refusal('No encontramos la imagen. Vuelve a subirla.')
  // In libraries a missing picture is accepted: copies of an exercise outlive its pictures, and are copied again.
  if (pictures.length < added.length && !isOfLibrary(use)) throw notFound()
  for (const { _id, meta } of pictures) if (!(await fits(_id, meta))) throw notFound()
}

/** Refuses a voice note that the caller has not recorded. */
export async function expectVoiceNote({ db, caller, isOptimistic }: Naming, id: string): Promise<void> {
  if (isOptimistic || (await db.VoiceNotes.get(id))?.meta.from === recordOf(caller)) return
  throw new Refusal('No encontramos el mensaje de voz. Vuelve a grabarlo.')
}

export const recordOf = (caller: Trainer | Trainee) => (caller.kind === 'trainer' ? caller.trainerId : caller.clientId)
