import { isOfCatalogue, isOfLibrary, recordOf } from '@/both/namedFiles'
import type { Caller, Trainee, Trainer } from '@/both/platform/caller'
import { containing, matcher, missing, not, oneOf, type Selector } from '@/both/platform/selector'
import { reachable } from '@/both/rights'
import type { Documents } from '@/collections/documents'
import type { FileCollectionName, ImageMeta, StoredFile } from '@/collections/files'
import type { ServerStore } from '../database/store'
import type { Services } from '../services'

/** A file may be read by everybody who may read the records that refer to it. */

type Member = Trainer | Trainee
type Picture = StoredFile<ImageMeta>

/** True for logos. Also for the photos of a landing page, which show clients, but only while the page uses them. */
export async function isPublic(
  { db, settings }: Pick<Services, 'db' | 'settings'>,
  { _id, meta }: StoredFile,
): Promise<boolean> {
  if (_id === settings.LOGO_DEFAULT_ID) return true
  if (!('type' in meta)) return false
  if (meta.type !== 'landingPhoto' || !meta.professionalId) return meta.type === 'logo'
  const trainer = await db.professionals.get(meta.professionalId, ['landingInfo'])
  return Object.values(trainer?.landingInfo?.transformations ?? {}).includes(_id)
}

/** Selects the profile photos that a caller sees: those of a trainer's team, or a client's own and their trainers'. */
export function profilePhotos(caller: Member): Selector<Picture> {
  if (caller.kind === 'trainer') return { 'meta.team': caller.teamId, 'meta.type': 'profilePhoto' }
  const trainers = oneOf([caller.teamId, ...caller.trainerIds])
  return {
    anyOf: [
      { 'meta.clientId': caller.clientId, 'meta.type': 'profilePhoto' },
      { 'meta.professionalId': trainers, 'meta.type': 'profilePhoto' },
    ],
  }
}

/** True if the caller may see more of a client than name and photo. Trainers may if they look after the client. */
export const reachesClient = async (db: ServerStore, caller: Member, clientId: string): Promise<boolean> =>
  caller.kind === 'client'
    ? clientId === caller.clientId
    : (await db.clients.count({ ...reachable(caller), _id: clientId })) > 0

type MayRead<K extends FileCollectionName> = (db: ServerStore, caller: Member, file: Documents[K]) => Promise<boolean>

const readers: { [K in FileCollectionName]: MayRead<K> } = {
  async Images(db, caller, picture) {
    if (matcher(profilePhotos(caller))(picture)) return true
    const { type, team, clientId } = picture.meta
    if (clientId) return reachesClient(db, caller, clientId)
    const ofLibrary = isOfLibrary(type)
    if (team === caller.teamId && (ofLibrary || caller.kind === 'trainer')) return true
    return ofLibrary && isOfCatalogue(db, type, picture._id)
  },

  async Documents(db, caller, { _id, meta }) {
    if (meta.team !== caller.teamId) return false
    const entries = await db.filesForClients.find({ team: caller.teamId, docId: _id, removed: not(true) })
    if (caller.kind === 'trainer') return entries.length > 0
    const isForAll = entries.some(({ visibleAllClients }) => visibleAllClients)
    const given = isForAll ? {} : { anyOf: entries.map((entry) => ({ documents: containing(entry._id) })) }
    return (await db.clients.count({ '_id': caller.clientId, 'subscriptionData.archived': missing, ...given })) > 0
  },

  VoiceNotes: async (_, caller, { meta }) => [meta.from, meta.to].includes(recordOf(caller)),
}

export const mayRead = <K extends FileCollectionName>(
  db: ServerStore,
  caller: Member,
  collection: K,
  file: Documents[K],
): Promise<boolean> => readers[collection](db, caller, file)

/** Returns the kinds of those callers who may read the file. */
export async function readersAmong<K extends FileCollectionName>(
  callers: Caller[],
  db: ServerStore,
  collection: K,
  file: Documents[K],
): Promise<Member['kind'][]> {
  const found: Member['kind'][] = []
  for (const caller of callers) {
    const isMember = caller.kind === 'trainer' || caller.kind === 'client'
    if (isMember && await mayRead(db, caller, collection, file)) found.push(caller.kind)
  }
  return found
}
