import type { DetailedError } from 'tus-js-client'
import { type FileCollectionName, sizeProblem } from '@/collections/files'
import { alertMessage } from '../dialogs/alerts'
import type { CachedDocuments } from '../line/cache'
import { CallError } from '../line/connection'
import { cache } from '../line/page'
import { reasonOf } from '../reason'
import { canFetchFiles } from './fileKey'

/** Tells the server of a file before its bytes are sent; the answer is the id of the new file. */
type Announce<Meta> = (file: { name: string; type: string; size: number }, meta: Meta) => Promise<string>

interface UploadOptions {
  onProgress?(percent: number): void
}

const chunkSize = 1_000_000
/** The waits before an upload that broke off goes on; they begin anew whenever something has arrived. */
const retryDelays = [500, 1000, 2000, 5000, 10_000, 20_000, 30_000]

/** The files of one collection: where they are, and the way for new ones to the server. */
export class FileCollection<K extends FileCollectionName, Meta> {
  constructor(
    private readonly name: K,
    private readonly announce: Announce<Meta>,
  ) {}

  /** The record of a file, once a subscription has brought it. */
  get(id: string | undefined): CachedDocuments[K] | undefined {
    return cache.collection(this.name).get(id)
  }

  /** The address of a file, for `src` and `href`; nothing while the page lacks its record. */
  link(id: string | undefined): string | undefined {
    return this.get(id) && this.address(id)
  }

  /** The same for a file that this person has just sent, whose record no subscription brings. */
  address(id: string | undefined): string | undefined {
    return canFetchFiles.value && id ? `/files/${this.name}/${id}` : undefined
  }

  /** Sends a file and gives its id. It goes on by itself after a broken connection; a failure has a `reason`. */
  async upload(file: File, meta: Meta, { onProgress }: UploadOptions = {}): Promise<string> {
    const { name, type, size } = file
    const problem = sizeProblem(this.name, size)
    if (problem) throw new CallError(problem)
    // The call waits for a lost line to come back, which the import would not: so that comes second.
    const id = await this.announce({ name, type, size }, meta)
    const { Upload } = await import('tus-js-client')
    await new Promise<void>((resolve, reject) => {
      new Upload(file, {
        uploadUrl: `/files/uploads/${id}`,
        chunkSize,
        retryDelays,
        storeFingerprintForResuming: false,
        onShouldRetry: (error) => !isRefusal(error),
        onProgress: (sent, total) => onProgress?.(Math.round((100 * sent) / total)),
        onSuccess: () => resolve(),
        onError: (error) => reject(new CallError(reasonOf(answerTo(error)))),
      }).start()
    })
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

/** Whether trying again is of no use. */
function isRefusal({ originalResponse }: DetailedError): boolean {
  const status = originalResponse?.getStatus() ?? 0
  const passing = [409, 423]
  return status >= 400 && status < 500 && !passing.includes(status)
}

function answerTo(error: Error | DetailedError): unknown {
  try {
    return 'originalResponse' in error && JSON.parse(error.originalResponse?.getBody() ?? '')
  } catch {
    return undefined
  }
}
