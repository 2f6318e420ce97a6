import { writeFile } from 'node:fs/promises'
import { z } from 'zod'
import { chatWith } from '@/both/chat/partners'
import { recordOf } from '@/both/namedFiles'
import { notAllowed, Refusal, type Trainee, type Trainer } from '@/both/platform/caller'
import { oneOf, type Selector } from '@/both/platform/selector'
import { type FileCollectionName, type ImageMeta, sizeProblem, type StoredFile } from '@/collections/files'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import { flag, id, optional, text } from '../arguments'
import type { ServerStore } from '../database/store'
import { type MemberContext, method, publication, type PublicationContext } from '../declare'
import { type Query, query } from '../live/liveQuery'
import type { Services } from '../services'
import { hashToken } from '../tokens'
import type { TransactionContext } from '../transaction'
import { fileKey, passFor } from './callers'
import { keepSmall, pathOf, removeFile } from './folder'
import { pictureProblem } from './pixels'
import { profilePhotos, reachesClient } from './rights'
import { typeOf } from './types'
import { alreadySent, expectFile } from './uploads'

/**
 * Methods for uploads. A page first describes a file, and gets its new id. Then it sends the bytes to `/files/uploads/`
 * and that id. The login decides whom a file belongs to: ids that the page sends must match. A picture gets its id like
 * any new document, so that a page without a connection knows it too.
 */

const described = z.object({ name: text(255), type: text(100), size: z.number().int().nonnegative() })

/** With the thumbnail for lists. It has a few hundred pixels, which take less than the limit, even if it is noise. */
const picked = described.extend({ small: optional(z.base64().max(200_000)) })

function checked(collection: FileCollectionName, file: z.output<typeof described>) {
  const problem = sizeProblem(collection, file.size)
  if (problem) throw new Refusal(problem)
  return file
}

/** The kinds of trainers' pictures, each with the caller's field that names its owner: the trainer or the team. */
const trainerPictures = {
  profilePhoto: 'trainerId',
  logo: 'trainerId',
  landingPhoto: 'trainerId',
  exercisePhoto: 'teamId',
  recipePhoto: 'teamId',
} as const
const clientPictures = ['profilePhoto', 'bodyPhoto', 'resultWorkoutPhoto'] as const

const picture = z.object({
  type: z.enum([...Object.keys(trainerPictures) as (keyof typeof trainerPictures)[], ...clientPictures]),
  professionalId: optional(id),
  clientId: optional(id),
  team: optional(id),
})
type PictureType = z.output<typeof picture>['type']

/** Stores the thumbnail after the commit: after a rollback nothing would ever delete it. Returns the picture's id. */
function withSmall(context: TransactionContext, imageId: string, small?: string): string {
  const bytes = small ? Buffer.from(small, 'base64') : undefined
  const problem = bytes && pictureProblem(typeOf(bytes, ''), bytes)
  if (problem) throw new Refusal(problem)
  context.afterCommit(() => keepSmall(context, imageId, bytes))
  return imageId
}

const isOfTrainer = (type: PictureType): type is keyof typeof trainerPictures => type in trainerPictures

async function belonging(
  db: ServerStore,
  caller: Trainer | Trainee,
  type: PictureType,
  clientId?: string,
): Promise<Pick<ImageMeta, 'professionalId' | 'clientId'>> {
  if (caller.kind === 'trainer' && isOfTrainer(type)) return { professionalId: caller[trainerPictures[type]] }
  const client = caller.kind === 'client' ? caller.clientId : clientId
  const isClients = clientPictures.some((each) => each === type)
  if (!client || !isClients || !(await reachesClient(db, caller, client))) throw notAllowed()
  return type === 'profilePhoto' ? { clientId: client } : { clientId: client, professionalId: caller.teamId }
}

/** Refuses voice notes to people whom the caller may not write to. */
async function expectPartner({ db, caller }: MemberContext, partnerId: string): Promise<void> {
  await chatWith({ db, caller }, partnerId, (await db.clients.count({ _id: partnerId })) ? 'clients' : 'team')
}

export const fileMethods = {
  /** Returns the key with which the page's browser fetches and sends files. */
  fileKey: method('account', [], ({ caller, connection, secretKey }) =>
    fileKey(secretKey, caller.accountId, connection.identity.login ?? '')),

  /** Returns the key for opening a document outside the app. The caller's right to it is checked when it is fetched. */
  documentPass: method('member', [id], ({ caller, connection, secretKey }, docId) =>
    passFor(secretKey, caller.accountId, connection.identity.login ?? '', `/files/Documents/${docId}`),
  { fleeting: true }),

  uploadImage: method('member', [picked, picture], async (context, { small, ...file }, { type, ...given }) => {
    const { db, caller } = context
    const meta = { type, team: caller.teamId, ...(await belonging(db, caller, type, given.clientId)), createdAt: now() }
    const keys = ['professionalId', 'clientId', 'team'] as const
    if (keys.some((key) => given[key] && given[key] !== meta[key])) throw notAllowed()
    // Everybody can see these photos, and trainers name such files after the client in them.
    const name = type === 'landingPhoto' ? 'transformacion' : file.name
    const photo = { ...checked('Images', file), name, meta }
    const id = context.newId()
    if (await db.formerFiles.count({ _id: id })) throw alreadySent()
    return withSmall(context, await expectFile(context, caller, 'Images', photo, id), small)
  }),

  /** Prepares the photo of somebody who is accepting an invitation to a team. A new photo replaces the last one. */
  uploadGuestPhoto: method('anyone', [picked, id], async (context, { small, ...file }, guestId) => {
    const guest = await context.db.guests.get(guestId)
    if (guest?.type !== 'collaborator' || guest.enrolledAt) throw new Refusal('Esta invitación ya no es válida.')
    const photo = { ...checked('Images', file), meta: { createdAt: now() } }
    await removeFile(context, 'Images', guestPhotoId(guestId))
    const photoId = await expectFile(context, { kind: 'visitor' }, 'Images', photo, guestPhotoId(guestId))
    // Empties the file, or the upload would continue behind the bytes of the last photo. If this call fails, that photo
    // stays.
    context.afterCommit(() => writeFile(pathOf(context, photoId), '', { flush: true }))
    return withSmall(context, photoId, small)
  }),

  uploadDocument: method(
    'trainer',
    [described, z.object({ visibleAllClients: flag, name: text(), description: text() })],
    (context, file, given) => {
      const meta = { ...given, team: context.caller.teamId, professionalId: context.caller.trainerId, createdAt: now() }
      return expectFile(context, context.caller, 'Documents', { ...checked('Documents', file), meta })
    },
    { fleeting: true },
  ),

  uploadVoiceNote: method(
    'member',
    [described, z.object({ from: optional(id), to: id, duration: z.string().regex(/^\d{2}:\d{2}$/) })],
    async (context, file, { from, to, duration }) => {
      const own = recordOf(context.caller)
      if (from && from !== own) throw notAllowed()
      await expectPartner(context, to)
      const meta = { from: own, to, duration, createdAt: now() }
      return expectFile(context, context.caller, 'VoiceNotes', { ...checked('VoiceNotes', file), meta })
    },
    { fleeting: true },
  ),
}

/** Returns the id of an invitation's only photo. It does not reveal the id of the invitation. */
const guestPhotoId = (guestId: string) => hashToken(guestId)

/** Turns the photo of an invitation into the profile photo of the trainer who has joined, and returns its id. */
export async function takeGuestPhoto(
  { db }: Pick<Services, 'db'>,
  guestId: string,
  joined: Professional,
): Promise<string | undefined> {
  const { _id: professionalId, subscriptionData } = joined
  const photo = await db.Images.update(guestPhotoId(guestId), (stored) => {
    stored.meta = { ...stored.meta, type: 'profilePhoto', professionalId, team: subscriptionData.teamProfessional }
  })
  return photo?._id
}

const published = ['name', 'size', 'type', 'meta', 'standIn'] as const

/** Returns a query for the records of pictures, with the fields that pages get. */
export const pictures = (selector: Selector<StoredFile<ImageMeta>>): Query => query('Images', selector, published)

/** Returns queries for the logos of these trainers. Publications of public pages include them with the trainer. */
export async function logos(
  { follow }: Pick<PublicationContext, 'follow'>,
  selector: Selector<Professional>,
): Promise<Query[]> {
  const naming = query('professionals', selector, ['personalData.images.logoId'])
  const trainers = await follow(naming)
  const ids = trainers.flatMap(({ personalData }) => personalData?.images?.logoId ?? [])
  return ids.length ? [pictures({ _id: oneOf(ids) })] : []
}

export const filePublications = {
  defaultLogo: publication('anyone', [], ({ settings: { LOGO_DEFAULT_ID } }) =>
    LOGO_DEFAULT_ID ? [pictures({ _id: LOGO_DEFAULT_ID })] : []),

  allProfileImages: publication('member', [], ({ caller }) => [pictures(profilePhotos(caller))]),

  /** The logo of the user's team. Visitors get the logo of the brand that the page was built for. */
  profLogo: publication('anyone', [], async (context) => {
    const { caller, settings } = context
    const isMember = caller.kind === 'trainer' || caller.kind === 'client'
    if (!isMember) return logos(context, { 'personalData.subdomain': settings.SUBDOMAIN })
    const ofTeam = await logos(context, { _id: oneOf([caller.teamId, recordOf(caller)]) })
    // Trainers also get the logo that they have just uploaded, before they choose it.
    const uploaded = { 'meta.professionalId': recordOf(caller), 'meta.type': 'logo' } as const
    return caller.kind === 'trainer' ? [...ofTeam, pictures(uploaded)] : ofTeam
  }),
}
