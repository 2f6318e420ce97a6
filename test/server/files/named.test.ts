import { expect, it } from 'vitest'
import { expectPictures } from '@/both/namedFiles'
import type { ImageMeta } from '@/collections/files'
import { longAgo, refused, testTeam } from '../team'

/** Tests which pictures a record may refer to. Access to files of strangers is tested in `platform/access.test.ts`. */

const { db, owner, collaborator, client, insert } = await testTeam()
const caller = { kind: 'trainer', role: 'professional', accountId: '', trainerId: owner.id, teamId: owner.id } as const

const picture = (meta: Partial<ImageMeta>) => insert('Images', { meta })
const ofCatalogue = await picture({ type: 'exercisePhoto' })
await insert('exercises', { public: true, images: [ofCatalogue] })
const foreign = await picture({ type: 'exercisePhoto', team: 'other' })
const ofClient = { clientId: client.id }
const bodyPhoto = await picture({ type: 'bodyPhoto', team: owner.id, professionalId: owner.id, ...ofClient })
const announced = (clientId: string) =>
  insert('uploads', { collection: 'Images', file: { meta: { type: 'bodyPhoto', clientId, createdAt: longAgo } } })
const landingPhoto = ({ id }: { id: string }) => picture({ type: 'landingPhoto', team: owner.id, professionalId: id })

type Case = [what: string, use: NonNullable<ImageMeta['type']>, id: string, known?: object]
const name = (...[, use, id, known]: Case) => expectPictures({ db, caller }, use, [undefined, id], known)

it.each<Case>([
  ['a picture of the catalogue', 'exercisePhoto', ofCatalogue],
  ['what it named before', 'exercisePhoto', foreign, { kept: [foreign] }],
  ['a picture of an exercise that is gone', 'exercisePhoto', 'gone'],
  ['a photo of that client', 'bodyPhoto', bodyPhoto, ofClient],
  ['a photo of that client that is on its way', 'bodyPhoto', await announced(client.id), ofClient],
  ['a photo of the caller', 'landingPhoto', await landingPhoto(owner)],
])('A record may refer to %s', (...given) => expect(name(...given)).resolves.toBeUndefined())

it.each<Case>([
  ['a picture of another team', 'exercisePhoto', foreign],
  ['a body photo as the picture of an exercise', 'exercisePhoto', bodyPhoto],
  ['a body photo as a result', 'resultWorkoutPhoto', bodyPhoto, ofClient],
  ['a photo of another client', 'bodyPhoto', bodyPhoto, { clientId: 'other' }],
  ['a photo of another client that is on its way', 'bodyPhoto', await announced('other'), ofClient],
  ['a photo that nobody has announced', 'bodyPhoto', 'gone', ofClient],
  ['a photo of a colleague', 'landingPhoto', await landingPhoto(collaborator)],
])('A record may not refer to %s', (...given) =>
  expect(name(...given)).rejects.toMatchObject(refused('No encontramos la imagen')))
