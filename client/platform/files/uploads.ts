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
 * Tells the server of a file before its bytes are sent; the answer is the id of the new file. Where that is known
 * before, the file stays on the device until it has arrived.
 */
type Announce<Meta> = (
  file: { name: string; type: string; size: number; small?: string }, meta: Meta,
) => Promise<string> | Announced

interface UploadOptions {
  onProgress?(percent: number): void
}

/** The files of one collection: where they are, and the way for new ones to the server. */
export class FileCollection<K extends FileCollectionName, Meta> {
  constructor(
    private readonly name: K,
    private readonly announce: Announce<Meta>,
    private readonly prepare: (file: File) => Promise<Prepared> = async (file) => ({ file }),
  ) {}

  /** The record of a file, once a subscription has brought it. */
  get(id: string | undefined): CachedDocuments[K] | undefined {
    return cache.collection(this.name).get(id)
  }

  /** The address of a file, for `src` and `href`; nothing while the page lacks its record, and the file itself. */
  link(id: string | undefined): string | undefined {
    if (!id) return undefined
    const record = this.get(id)
    if (record && !record.standIn) return this.stored(id)
    // What shows until it is there has an address of its own: the picture has to change with the record.
    return addressHere(id) ?? (record && this.stored(`${id}?before`))
  }

  /** The same at the size of a list, where the device that sent the picture has drawn one. */
  small(id: string | undefined): string | undefined {
    const address = this.link(id)
    return address?.startsWith('/files/') ? `${address}${address.includes('?') ? '&' : '?'}small` : address
  }

  /** The same for a file that this person has just sent, whose record no subscription brings. */
  address(id: string | undefined): string | undefined {
    if (!id || !isDeviceRead.value) return undefined
    return addressHere(id) ?? this.stored(id)
  }

  private stored(id: string): string | undefined {
    return canFetchFiles.value ? `/files/${this.name}/${id}` : undefined
  }

  /** Sends a file and gives its id. It goes on by itself after a broken connection; a failure has a `reason`. */
  async upload(chosen: File, meta: Meta, { onProgress }: UploadOptions = {}): Promise<string> {
    await expectUnchanged(chosen)
    const { file, small } = await this.prepare(chosen)
    const { name, type, size } = file
    const problem = sizeProblem(this.name, size)
    if (problem) throw new CallError(problem)
    const announced = this.announce({ name, type, size, small }, meta)
    if ('answer' in announced) {
      await sendKept(file, announced, onProgress)
      return announced.id
    }
    // The call waits for a lost connection to come back.
    const id = await announced
    await sendBytes(id, file, onProgress)
    return id
  }

  /** Uploads a file, or says why it cannot be done and gives nothing. */
  async uploadOrTell(file: File, meta: Meta, options?: UploadOptions): Promise<string | undefined> {
    try {
      return await this.upload(file, meta, options)
    } catch (error) {
      await alertMessage({ text: `Error durante la subida: ${reasonOf(error)}`, icon: 'error' })
      return undefined
    }
  }
}

/** Of a file that has been saved anew or moved since it was chosen browsers give nothing, however often one tries. */
async function expectUnchanged(file: File): Promise<void> {
  try {
    await file.slice(0, 1).arrayBuffer()
  } catch {
    throw new CallError('El archivo ha cambiado desde que lo elegiste. Vuelve a elegirlo.')
  }
}
