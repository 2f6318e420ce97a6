import { open, readFile, rm, statfs } from 'node:fs/promises'
import { Server } from '@tus/server'
import { type Caller, Refusal } from '@/both/platform/caller'
import { before, present } from '@/both/platform/selector'
import { type FileCollectionName, fileCollectionNames, type StoredFile } from '@/collections/files'
import { now } from '@/collections/types'
import type { Upload } from '../database/documents/types'
import { Duplicate, newId, type ServerStored } from '../database/store'
import { syncFile } from '../dataFolder'
import type { Context } from '../declare'
import type { Job } from '../jobs'
import { limit } from '../limits/limits'
import { resumeAfter } from '../limits/work'
import type { Services } from '../services'
import type { FileCallers } from './callers'
import { cleanPicture, pathOf, removeFile, reserve } from './folder'
import { pictureProblem } from './pixels'
import { lookInTurn, uploadTurns } from './turns'
import { longestSignature, typeOf } from './types'

/** Receives files in chunks. An interrupted upload continues where it stopped. Complete ones get their record. */

export const uploadPath = '/files/uploads'
const day = 24 * 60 * 60_000
/** Milliseconds until an unfinished upload is deleted. A phone may be offline until the end of a holiday. */
const keptFor = { visitor: day, member: 30 * day }

const reason = 'Se han subido demasiados archivos.'
const uploadedFiles = limit('uploaded files', { most: 1000, per: 'day', reason })
const uploadedBytes = limit('uploaded bytes', { most: 3e9, per: 'day', reason })

/** Bytes on the disk that are reserved for the database: if that finds no space, nobody can work any more. */
const keptFree = 1024 ** 3
const noRoom = 'Ahora mismo no se pueden subir archivos. Vuelve a intentarlo más tarde.'

async function hasSpaceFor({ files }: Pick<Services, 'files'>, size: number): Promise<boolean> {
  const { bavail, bsize } = await statfs(files.directory)
  return bavail * bsize - size > keptFree
}

async function expectSpace(services: Pick<Services, 'files'>, size: number, canWait: boolean): Promise<void> {
  if (await hasSpaceFor(services, size)) return
  console.error(`Archivos: queda menos de 1 GB libre en ${services.files.directory}`)
  if (!canWait) throw new Refusal(noRoom)
}

export const alreadySent = () => new Refusal('Este archivo ya se ha subido.')

/** Prepares the upload of a file whose size and owner have been checked. Returns the future id of the file. */
export async function expectFile<K extends FileCollectionName>(
  services: Services & Pick<Context, 'connection'>,
  caller: Caller,
  collection: K,
  file: Upload<K>['file'],
  id = newId(),
): Promise<string> {
  // The page may choose the id, and the bytes of all collections are in the same folder.
  for (const name of fileCollectionNames) {
    if (await services.db[name].count({ _id: id })) throw alreadySent()
  }
  // Pictures of members stay on their device until the upload has succeeded, so they can wait for space.
  await expectSpace(services, file.size, collection === 'Images' && caller.kind !== 'visitor')
  const { address } = services.connection
  const person = 'accountId' in caller ? caller.accountId : address
  // Bytes are counted for the person and the address, so that more accounts or addresses allow no more. Files are
  // counted for the person only, since everybody in a gym has the same address.
  const bytes = [...new Set([address, person])].map((sender) => uploadedBytes(sender, file.size))
  services.limits.count(uploadedFiles(person), ...bytes)
  await services.db.uploads.insert({ _id: id, collection, file, owner: ownerOf(caller), createdAt: now() })
  await reserve(services, id)
  return id
}

/**
 * Returns the owner of an upload: an account, as long as it is on the same team. Empty for the photo of an invitation,
 * which anybody may send who knows its id.
 */
const ownerOf = (caller: Caller) => ('teamId' in caller ? `${caller.accountId} ${caller.teamId}` : '')

export function receiveUploads(services: Services, callers: FileCallers): Server {
  const { db, files } = services
  return new Server({
    path: uploadPath,
    datastore: files,
    allowedOrigins: [],
    // Creates the record before a device is told that all bytes are there, since it deletes its copy then. Any request
    // may be told so: an earlier one, or the server, may have stopped after the last byte.
    locker: uploadTurns(async (id) => {
      const { offset, size } = await files.getUpload(id)
      if (offset !== size) return
      const upload = await db.uploads.get(id)
      if (!upload) throw new Refused(404)
      await finish(services, upload)
    }),
    async onIncomingRequest(request, id) {
      const upload = await db.uploads.get(id)
      if (!upload) throw new Refused(404)
      const keys = ['cookie', 'x-file-key'].map((name) => request.headers.get(name) ?? '').join('; ')
      const senders = upload.owner ? await callers.callersOf(keys) : []
      if (upload.owner && !senders.map(ownerOf).includes(upload.owner)) throw new Refused(403)
      const rest = upload.file.size - (await files.getUpload(id)).offset
      // The page asks for the offset first, so it is refused before it sends anything.
      if (rest && !await resumeAfter(() => hasSpaceFor(services, rest))) throw new Refused(507, noRoom)
    },
  })
}

class Refused extends Error {
  readonly body: string
  constructor(readonly status_code: number, reason = '') {
    super(reason)
    this.body = reason && JSON.stringify({ reason })
  }
}

/** Completes an upload. Repeated requests do no harm. */
const finish = <K extends FileCollectionName>(services: Services, upload: Upload<K>): Promise<void> =>
  lookInTurn(upload.owner, async () => {
    // An earlier request may have found that this is not a picture, and deleted the upload.
    if (!await services.db.uploads.get(upload._id)) throw new Refused(404)
    const record = await services.db[upload.collection].get(upload._id)
    if (!record || record.standIn) await take(services, upload)
  })

async function take<K extends FileCollectionName>(services: Services, upload: Upload<K>): Promise<void> {
  const { _id, collection, file } = upload
  const path = pathOf(services, _id)
  // Waits for the disk again: a request that broke off, or a killed server, may have left bytes in the system's memory.
  await resumeAfter(() => syncFile(path))
  const type = typeOf(await resumeAfter(() => startOf(path)), file.type)
  const problem = collection === 'Images' && pictureProblem(type, await resumeAfter(() => readFile(path)))
  if (problem) {
    await forgetUpload(services, _id)
    throw new Refused(415, problem)
  }
  await cleanPicture(services, _id, type)
  try {
    await services.db[collection].insert({ ...file, _id, type, isClean: true })
  } catch (error) {
    // The record exists if the picture replaces another one, which was shown until now, or if another server has just
    // finished the same upload.
    if (!(error instanceof Duplicate)) throw error
    const records: Pick<ServerStored<StoredFile>, 'update'> = services.db[collection]
    await records.update(_id, (stored) => void Object.assign(stored, { type, isClean: true, standIn: undefined }))
  }
}

/** Deletes an upload that is refused or never arrives. If a former picture is shown in its place, that one stays. */
async function forgetUpload(services: Services, id: string): Promise<void> {
  await rm(pathOf(services, id), { force: true })
  await services.db.uploads.remove(id)
  await services.db.formerFiles.insertMissing([{ _id: id }])
}

async function startOf(path: string): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(longestSignature) })
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/** Deletes uploads that were not finished in time, and photos of invitations that were not accepted. */
export const sweepUploads: Job = {
  at: '40 * * * *',
  async run(services, due) {
    const { db } = services
    const since = (time: number) => before(new Date(due.getTime() - time).toISOString())
    const old = await db.uploads.find({
      anyOf: [{ owner: '', createdAt: since(keptFor.visitor) }, { createdAt: since(keptFor.member) }],
    })
    for (const { _id, collection } of old) {
      // The photo of an invitation gets its `meta.type` when the invitation is accepted.
      const isTakenUp = collection !== 'Images' || (await db.Images.count({ _id, 'meta.type': present })) > 0
      const record = isTakenUp && (await db[collection].get(_id))
      if (!record) await removeFile(services, collection, _id)
      else if (record.standIn) await forgetUpload(services, _id)
      else await db.uploads.remove(_id)
    }
  },
}
