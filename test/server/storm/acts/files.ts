import { createHash } from 'node:crypto'
import { statSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { type DetailedError, Upload } from 'tus-js-client'
import type { ProgressPhotoSet } from '@/collections/evolution'
import { type FileCollectionName, fileCollectionNames, type StoredFile } from '@/collections/files'
import type { Professional } from '@/collections/professionals'
import { daysFromNow } from '@/server/demo/days'
import { fileKey } from '@/server/platform/files/callers'
import { pathOf } from '@/server/platform/files/folder'
import { sweepFiles } from '@/server/platform/files/sweep'
import { randomOf } from '../../../random'
import { type Args, deed, type Doer, type Person, place, type Stored, type StormArea } from '../act'
import type { Device } from '../device'

/** Photos, voice notes and documents, which are uploaded in pieces while connections, servers and the database fail. */

const chunk = (kind: string, data: Buffer): Buffer => {
  const length = Buffer.alloc(4)
  length.writeUInt32BE(data.length)
  return Buffer.concat([length, Buffer.from(kind), data, Buffer.alloc(4)])
}
const signature = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
const whereTaken = chunk('tEXt', Buffer.from('40.4168, -3.7038'))

/** Returns random bytes, of a random length, which are always the same for one name. */
const noise = (name: string) =>
  createHash('shake256', { outputLength: Math.ceil(300_000 * randomOf(name)()) }).update(name).digest()

/** The content of a file by its name, as it is sent and as others get it. */
const contents: Record<FileCollectionName, (name: string) => { sent: Buffer; kept: Buffer }> = {
  Images(name) {
    const pixels = chunk('IDAT', noise(name))
    return {
      sent: Buffer.concat([signature, whereTaken, pixels]),
      kept: Buffer.concat([signature, pixels, Buffer.alloc(whereTaken.length)]),
    }
  },
  Documents: (name) => ({ sent: noise(name), kept: noise(name) }),
  VoiceNotes(name) {
    const sound = Buffer.concat([Buffer.from('RIFF\0\0\0\0WAVE'), noise(name)])
    return { sent: sound, kept: sound }
  },
}
const outlineOf = (collection: FileCollectionName, name: string) =>
  ({ name, type: '', size: contents[collection](name).sent.length })

const statusOf = (error: Error) => (error as DetailedError).originalResponse?.getStatus() ?? 0

const keys = new WeakMap<Device, Promise<string>>()

/** Uploads a file as the page does: for as long as it takes, whatever happens meanwhile. */
async function send(device: Device, collection: FileCollectionName, id: string, name: string): Promise<void> {
  if (!keys.has(device)) {
    const asked = device.page().press(`${name}key`, deed('fileKey', [])) as Promise<{ key: string }>
    keys.set(device, asked.then(({ key }) => key))
  }
  const headers = { Cookie: `files=${await keys.get(device)}` }
  await new Promise<void>((resolve, reject) => new Upload(contents[collection](name).sent, {
    uploadUrl: `http://127.0.0.1:${device.line.port}/files/uploads/${id}`,
    headers,
    chunkSize: 50_000,
    // Growing delays, as on the page: if all uploads came back at once, a busy server would do nothing else.
    retryDelays: Array.from({ length: 1000 }, (_, tries) => Math.min(200 * 2 ** tries, 5000)),
    onShouldRetry: (error) => ![403, 404, 415].includes(statusOf(error)),
    onSuccess: () => resolve(),
    onError: reject,
  }).start())
}

/** Uploads a picture in the background, and returns its id at once. Records may name it before it has arrived. */
function sendPicture({ device, mark, ask, meanwhile }: Doer, meta: Args<'uploadImage'>[1]): string {
  const announced = ask('picture', deed('uploadImage', [outlineOf('Images', mark), meta]))
  const arrival = announced.then((id) => id && send(device, 'Images', String(id), mark))
  meanwhile(arrival.catch((error: Error) => {
    // A newer profile photo has replaced this one before its sender knew that it had arrived.
    if (meta.type !== 'profilePhoto' || statusOf(error) !== 404) throw error
  }))
  return `${mark}picture`
}

const photos = place<ProgressPhotoSet & { clientId: string }>(
  (read) => read('clients').flatMap(({ _id, evolution }) =>
    (evolution?.photos ?? []).map((photo) => ({ ...photo, clientId: _id }))),
  ({ clientId }, _, reaches) => reaches(clientId),
)

const voiceNotes = place(
  (read) => read('messages').filter(({ type, removed }) => type === 'audio' && !removed),
  ({ from, to }, { id }) => [from._id, to._id].includes(id),
)

const documents = place(
  (read) => {
    const archived = read('clients').filter(({ subscriptionData }) => subscriptionData.archived).map(({ _id }) => _id)
    return read('filesForClients').filter(({ removed }) => !removed).map((entry) => ({ ...entry, archived }))
  },
  ({ archived }, { id }) => !archived.includes(id),
)

const anybody = ['owner', 'collaborator', 'client'] as const
const trainers = ['owner', 'collaborator'] as const

export const area: StormArea = {
  acts: {
    'sends a progress photo': {
      by: anybody,
      does(doer) {
        const { client: { id } } = doer
        const front = sendPicture(doer, { type: 'bodyPhoto', clientId: id })
        return deed('newPhotosForClient', [id, front, undefined, undefined], { in: photos })
      },
    },
    'takes out a progress photo': {
      by: anybody,
      does({ client, read, oneOf }) {
        const removes = oneOf(read('clients').find(({ _id }) => _id === client.id)?.evolution?.photos ?? [])
        return removes && deed('removePhotosForClient', [client.id, removes.date, removes.id], { removes })
      },
    },
    'changes her own photo': {
      by: anybody,
      does(doer) {
        const { me: { id, part } } = doer
        const photo = sendPicture(doer, { type: 'profilePhoto' })
        return part === 'client'
          ? deed('updateClientAccount', [{ _id: id }, photo, undefined, undefined, null])
          : deed('updateLogoOrImage', [id, photo, undefined])
      },
      // A newer photo has replaced this one.
      refusals: /No encontramos la imagen/,
    },
    'says something': {
      by: anybody,
      async does({ me, device, mark, client, trainer, ask }) {
        const partner = me.part === 'client' ? trainer : client
        const file = outlineOf('VoiceNotes', mark)
        const note = deed('uploadVoiceNote', [file, { to: partner.id, duration: '00:05' }])
        const id = await ask('voice', note) as string | undefined
        if (!id) return undefined
        await send(device, 'VoiceNotes', id, mark)
        const tab = me.part === 'client' ? undefined : 'clients'
        return deed('addMessage', [{ type: 'audio', id, duration: '00:05' }, partner.id, tab], { in: voiceNotes })
      },
    },
    'shares a document': {
      by: trainers,
      async does({ device, mark, ask }) {
        const described = { name: mark, description: '', visibleAllClients: true }
        const file = deed('uploadDocument', [outlineOf('Documents', mark), described])
        const docId = await ask('document', file) as string | undefined
        if (!docId) return undefined
        await send(device, 'Documents', docId, mark)
        return deed('addDocument', [{ ...described, docId }, false], { in: documents })
      },
    },
    'removes a document': {
      by: trainers,
      does({ me, read, oneOf }) {
        const removes = oneOf(read('filesForClients').filter(({ owner }) => owner === me.id))
        return removes && deed('removeDoc', [removes._id], { removes })
      },
      refusals: /No encontramos|ya no existe/,
    },
  },

  screens: ({ part }) => [part === 'client' ? ['allFilesForClient', []] : ['allFilesForTrainer', []]],

  async end(all, people, { services, address }) {
    const faults: string[] = []
    const get = async (path: string, person?: Person) => {
      const account = all.accounts.find(({ _id }) => _id === person?.accountId)
      const key = account && fileKey(services.secretKey, account._id, account.logins[0]!.hash).key
      const answer = await fetch(`${address}/files/${path}`, { headers: { Cookie: `files=${key}` } })
      return { status: answer.status, bytes: Buffer.from(await answer.arrayBuffer()) }
    }
    for (const collection of fileCollectionNames) {
      for (const file of all[collection]) {
        const { kept } = contents[collection](file.name)
        await Promise.all([...people, undefined].map(async (person) => {
          const { status, bytes } = await get(`${collection}/${file._id}`, person)
          const isRight = person && mayRead(all, collection, file, person) ? bytes.equals(kept) : status === 404
          if (isRight) return
          faults.push(`${collection} ${file._id}, ${person?.name}: ${status}, ${bytes.length} of ${kept.length} bytes`)
        }))
      }
    }

    const faces = [...all.clients.map(({ imgId }) => imgId), ...all.professionals.map(faceOf)]
    const arrived = new Set(fileCollectionNames.flatMap((collection) =>
      (all[collection] as StoredFile[]).flatMap(({ _id, standIn }) => (standIn ? [] : _id))))
    const lost = all.uploads.filter(({ _id }) => !arrived.has(_id))
    faults.push(...lost.map(({ _id }) => `${_id} has never arrived`))

    faults.push(...faces.filter((id) => id && !arrived.has(id)).map((id) => `The face ${id} is gone`))

    await sweepFiles.run(services, new Date(daysFromNow(100)), new Date())
    const { db } = services
    const left = await Promise.all([db.Images.find({}, []), db.Documents.find({}, []), db.VoiceNotes.find({}, [])])
    const ids = new Set(left.flat().map(({ _id }) => _id))
    // A call that was rolled back leaves an empty file.
    const stray = (await readdir(services.files.directory))
      .filter((name) => !ids.has(name) && statSync(pathOf(services, name)).size)
    faults.push(...stray.map((name) => `${name} stays for ever`))
    if (faults.length) throw new Error(faults.join('\n'))
  },
}

const faceOf = ({ personalData }: Professional) => personalData.images?.profileId

function mayRead(
  { clients, filesForClients }: Stored, collection: FileCollectionName, { _id, meta }: StoredFile, { id, part }: Person,
): boolean {
  if ('from' in meta) return [meta.from, meta.to].includes(id)
  if (collection === 'Documents') {
    const isArchived = clients.some((client) => client._id === id && client.subscriptionData.archived)
    return !isArchived && filesForClients.some(({ docId, removed }) => docId === _id && !removed)
  }
  // Clients see the profile photos of their own trainers, and trainers those of their whole team.
  const isFace = 'type' in meta && meta.type === 'profilePhoto'
  if (isFace && 'professionalId' in meta) {
    const own = clients.find((client) => client._id === id)?.subscriptionData
    return !own || [own.professionalId, ...own.collaboratorId ?? []].includes(meta.professionalId ?? '')
  }
  const whose = clients.find((client) => 'clientId' in meta && client._id === meta.clientId)
  if (part !== 'collaborator') return part === 'owner' || id === whose?._id
  return !!whose?.subscriptionData.collaboratorId?.includes(id) || isFace
}
