import type { IncomingMessage, ServerResponse } from 'node:http'
import { fileCollectionNames } from '@/collections/files'
import { report } from '../report'
import type { Services } from '../services'
import { FileCallers } from './callers'
import { sendFile } from './download'
import { cleanPathOf, smallPathOf } from './folder'
import { isPublic, readersAmong } from './rights'
import { shownFile } from './standIns'
import { receiveUploads, uploadPath } from './uploads'

export interface Files {
  /** Answers a request for an address under /files/. */
  answer(request: IncomingMessage, response: ServerResponse): void
  close(): void
}

const address = new RegExp(`^/files/(${fileCollectionNames.join('|')})/([\\w-]{1,64})$`)

/** Serves the stored files, and receives uploads. */
export function openFiles(services: Services): Files {
  const { db, settings } = services
  const callers = new FileCallers(services)
  const uploads = receiveUploads(services, callers)

  async function download(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const [, name, id = ''] = address.exec(url.pathname) ?? []
    const collection = fileCollectionNames.find((each) => each === name)
    const file = collection && (await db[collection].get(id))
    if (!file) return refuse(response, 404)
    const forAll = await isPublic(services, file)
    const hasPass = url.searchParams.has('pass')
    const asking = hasPass ? [await callers.bearerOf(url)] : await callers.callersOf(request.headers.cookie)
    const readers = await readersAmong(asking, db, collection, file)
    // Not 403, which would reveal that the file exists.
    if (!forAll && !readers.length) return refuse(response, 404)
    const shown = await shownFile(services, file)
    if (!shown) return refuse(response, 404)
    const save = url.searchParams.has('download')
    const small = url.searchParams.has('small') && smallPathOf(services, shown._id)
    const path = small || (await cleanPathOf(services, collection, shown))
    const sent = small ? { ...shown, type: 'image/jpeg' } : shown
    const isForNow = shown !== file
    await sendFile(request, response, { file: sent, path, isPublic: forAll, isForNow, readers, save })
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(request.url ?? '', settings.ROOT_URL)
    const isUpload = url.pathname.startsWith(`${uploadPath}/`)
    const allowed = isUpload ? ['HEAD', 'PATCH'] : ['HEAD', 'GET']
    if (!allowed.includes(request.method ?? '')) return refuse(response, 405)
    return isUpload ? uploads.handle(request, response) : download(request, response, url)
  }

  return {
    answer(request, response) {
      answer(request, response).catch((error: NodeJS.ErrnoException) => {
        const gone = error.code === 'ENOENT'
        // Not an error: people leave pages, and players skip to another part.
        if (!gone && error.code !== 'ERR_STREAM_PREMATURE_CLOSE') told(error)
        if (response.headersSent) response.destroy()
        else refuse(response, gone ? 404 : 500)
      })
    },
    close: () => callers.close(),
  }
}

const refuse = (response: ServerResponse, status: number) =>
  void response.writeHead(status, { 'Cache-Control': 'no-store' }).end()
const told = (error: unknown) => report('Archivos', error)
