import { type FileCollectionName, sizeProblem } from '@/collections/files'
import type { CachedDocuments } from '../connection/cache'
import { cache } from '../connection/page'
import { CallError } from '../connection/serverConnection'
import { alertMessage } from '../dialogs/alerts'
import { reasonOf } from '../reason'
import { canFetchFiles } from './fileKey'
import type { Prepared } from './picture'
import { type Announced, sendBytes, sendKept } from './sending'
import { addressHere, isDeviceRead } from './waiting'

/**
 * Announces a file to the server before its bytes are sent, and returns its id. If the id is known before the answer,
 * the file stays on the device until it has arrived.
 */
type Announce<Meta> = (
  file: { name: string; type: string; size: number; small?: string }, meta: Meta,
) => Promise<string> | Announced

interface UploadOptions {
  onProgress?(percent: number): void
}

/** The files of one collection: their addresses, and the upload of new ones. */
export class FileCollection<K extends FileCollectionName, Meta> {
  constructor(
    private readonly name: K,
    private readonly announce: Announce<Meta>,
    private readonly prepare: (file: File) => Promise<Prepared> = async (file) => ({ file }),
  ) {}

  /** Returns the record of a file, once the page has received it. */
  get(id: string | undefined): CachedDocuments[K] | undefined {
    return cache.collection(this.name).get(id)
  }

  /** Returns the address of a file for `src` and `href`. `undefined` while the page has neither record nor file. */
  link(id: string | undefined): string | undefined {
    if (!id) return undefined
    const record = this.get(id)
    if (record && !record.standIn) return this.stored(id)
    // Until the file has arrived, the server sends the former picture. This address is only for that time, so that the
    // picture on screen changes together with the record.
    return addressHere(id) ?? (record && this.stored(`${id}?before`))
  }

  /** Like `link`, but in the size for lists, if the device that has sent the picture has made one. */
  small(id: string | undefined): string | undefined {
    const address = this.link(id)
    return address?.startsWith('/files/') ? `${address}${address.includes('?') ? '&' : '?'}small` : address
  }

  /** Like `link`, for a file that this person has just sent and whose record the page does not receive. */
  address(id: string | undefined): string | undefined {
    if (!id || !isDeviceRead.value) return undefined
    return addressHere(id) ?? this.stored(id)
  }

  private stored(id: string): string | undefined {
    return canFetchFiles.value ? `/files/${this.name}/${id}` : undefined
  }

  /** Uploads a file and returns its id. Resumes by itself after a lost connection. An error has a `reason` to show. */
  async upload(chosen: File, meta: Meta, { onProgress }: UploadOptions = {}): Promise<string> {
    const { file: prepared, small } = await this.prepare(chosen)
    const problem = sizeProblem(this.name, prepared.size)
    if (problem) throw new CallError(problem)
    const file = await inMemory(prepared)
    const { name, type, size } = file
    const announced = this.announce({ name, type, size, small }, meta)
    if ('answer' in announced) {
      await sendKept(file, announced, onProgress)
      return announced.id
    }
    // Without a connection, the call waits until it is back.
    const id = await announced
    await sendBytes(id, file, onProgress)
    return id
  }

  /** Like `upload`, but shows an error and returns `undefined` instead of throwing it. */
  async uploadOrTell(file: File, meta: Meta, options?: UploadOptions): Promise<string | undefined> {
    try {
      return await this.upload(file, meta, options)
    } catch (error) {
      await alertMessage({ text: `Error durante la subida: ${reasonOf(error)}`, icon: 'error' })
      return undefined
    }
  }
}

/**
 * Returns a copy of the file that no later change of the original affects. After a change, Firefox would upload only as
 * many bytes as the file had when it was chosen, and other browsers cannot read it any more.
 */
async function inMemory(file: File): Promise<File> {
  try {
    return new File([await file.arrayBuffer()], file.name, file)
  } catch {
    throw new CallError('El archivo ha cambiado desde que lo elegiste. Vuelve a elegirlo.')
  }
}
