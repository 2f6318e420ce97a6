import type { DetailedError } from 'tus-js-client'
import { watch } from 'vue'
import { userId } from '../accounts/accounts'
import { takesTime } from '../connection/calls'
import { online, serverAnswers } from '../connection/online'
import { isKeptCall } from '../connection/outbox'
import { currentLogin } from '../connection/page'
import { CallError } from '../connection/serverConnection'
import { onTabGone } from '../device/tabs'
import { toast } from '../dialogs/toasts'
import { reasonOf } from '../reason'
import { until } from '../until'
import { sender, uploadHeaders } from './fileKey'
import { dropFile, forgetFiles, hidePicture, keepFile, takeUpFiles, waitingFiles } from './waiting'

type OnProgress = (percent: number) => void

const chunkSize = 1_000_000
/** Milliseconds before each retry of an interrupted upload. After any progress, the list begins again. */
const retryDelays = [500, 1000, 2000, 5000, 10_000, 20_000, 30_000]

class UploadRefused extends CallError {
  constructor(reason: string, readonly status: number) {
    super(reason)
  }
}

const incomplete = new CallError('A esta página le falta una parte. Recárgala para subir archivos.')

/**
 * Loads the library for uploads. Throws `incomplete` if that needs a reload: an update may have removed the file from
 * the server, and Firefox never again requests a script that it could not load once.
 */
async function loadLibrary() {
  const load = async () => (await import('tus-js-client')).Upload
  try {
    return await load()
  } catch (error) {
    if (!await serverAnswers()) throw error
    return load().catch(() => Promise.reject(incomplete))
  }
}

/** Uploads the bytes of an announced file, as long as the page is open and the same person is signed in. */
export async function sendBytes(id: string, file: File, onProgress?: OnProgress): Promise<void> {
  const owner = currentLogin()?.accountId
  do {
    await until(() => online.value)
    // Somebody else is signed in now, and must not be told about this file. So this never settles.
    if (currentLogin()?.accountId !== owner) return new Promise(() => {})
  } while (!await sendRest(id, file, onProgress))
}

/**
 * Resumes an upload after the last chunk that has arrived, and returns whether it is complete. Stops when the
 * connection is lost, since a browser would wait for minutes.
 */
async function sendRest(id: string, file: File, onProgress?: OnProgress): Promise<boolean> {
  const Upload = await loadLibrary()
  let stop = () => {}
  try {
    return await new Promise<boolean>((resolve, reject) => {
      const upload = new Upload(file, {
        uploadUrl: `/files/uploads/${id}`,
        headers: uploadHeaders,
        chunkSize,
        retryDelays,
        storeFingerprintForResuming: false,
        onShouldRetry: (error) => !isRefusal(statusOf(error)),
        onProgress: (sent, total) => onProgress?.(Math.round((100 * sent) / total)),
        onSuccess: () => resolve(true),
        onError: (error) => reject(new UploadRefused(reasonOf(answerTo(error)), statusOf(error))),
      })
      upload.start()
      stop = watch(online, () => void upload.abort().then(() => resolve(false)))
    })
  } finally {
    stop()
  }
}

/** The id of a new file, before the server has answered the call that announces it. */
export interface Announced {
  id: string
  answer: Promise<unknown>
}

/**
 * Uploads a photo that stays on the device until it has arrived, even if the page is closed. Settles when it has
 * arrived, when it takes long, or when the page closes: a record may refer to it by then, and a refusal is shown later.
 */
export async function sendKept(file: File, { id, answer }: Announced, onProgress?: OnProgress): Promise<void> {
  const accountId = currentLogin()?.accountId ?? ''
  const stored = keepFile(id, file, accountId)
  const announced = Promise.allSettled([answer, stored]).then(() => answer)
  const arrival = deliver(id, file, accountId, announced, (percent) => onProgress?.(percent))
  const isLeft = new Promise<true>((resolve) => addEventListener('pagehide', () => resolve(true), { once: true }))
  if (!await stored || !await Promise.race([takesTime(arrival), isLeft])) return arrival
  // The caller no longer waits, so it gets no more progress.
  onProgress = undefined
  // Not shown as waiting to another user, who may have signed in meanwhile.
  if (currentLogin()?.accountId === accountId) waitingFiles.add(id)
  arrival.catch(tellRefusal)
}

/** At a sign-in or sign-out, forgets the photos of the former account, and sends those that earlier pages have left. */
watch(userId, (_, former) => {
  if (former) forgetFiles()
  void sendLeftFiles()
}, { immediate: true })
onTabGone(sendLeftFiles)

async function sendLeftFiles(tab?: string): Promise<void> {
  const accountId = userId.value
  if (!accountId) return
  for (const [id, file] of await takeUpFiles(accountId, tab)) {
    await deliver(id, file, accountId, callEnded(id)).catch(tellRefusal)
  }
}

async function deliver(
  id: string, file: File, accountId: string, announced: Promise<unknown>, onProgress?: OnProgress,
): Promise<void> {
  try {
    await announced
    await sendAsOwner(id, file, accountId, onProgress)
  } catch (error) {
    hidePicture(id)
    throw error
  } finally {
    dropFile(id)
  }
}

/**
 * Retries until the photo has arrived or was refused itself. Other errors are temporary, such as those of a server in
 * trouble, or of another tab's key in the browser.
 */
async function sendAsOwner(id: string, file: File, accountId: string, onProgress?: OnProgress): Promise<void> {
  let isTold = false
  for (;;) {
    await until(() => online.value && sender.value === accountId)
    try {
      if (await sendRest(id, file, onProgress)) return
    } catch (error) {
      const status = error instanceof UploadRefused ? error.status : 0
      if (isRefusal(status) && status !== 403) throw error
      if ((status === noRoom || error === incomplete) && !isTold) {
        isTold = true
        toast(status ? noRoomText : incomplete.reason)
      }
      await pause(5000)
    }
  }
}

/**
 * Waits until the call that announces the file has ended. Before that the server does not know the file. The device is
 * asked, since another tab may be sending the call.
 */
async function callEnded(id: string): Promise<void> {
  while (await isKeptCall(id)) {
    await pause(500)
    await until(() => online.value)
  }
}

const tellRefusal = (error: unknown) => toast(`No se ha podido subir una foto: ${reasonOf(error)}`, { kind: 'warning' })

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time))

/** The HTTP status of a server whose disk is full. */
const noRoom = 507
const noRoomText = 'El servidor no tiene sitio para tu foto ahora mismo. Se enviará en cuanto lo haya.'

/** HTTP statuses while another tab sends the same file, or an earlier try has not ended yet. */
const temporaryStatuses = [400, 409, 423]

/** True if an immediate retry is of no use. */
const isRefusal = (status: number) => status >= 400 && status < 500 && !temporaryStatuses.includes(status)

const statusOf = (error: Error | DetailedError) =>
  ('originalResponse' in error && error.originalResponse?.getStatus()) || 0

function answerTo(error: Error | DetailedError): unknown {
  try {
    return 'originalResponse' in error && JSON.parse(error.originalResponse?.getBody() ?? '')
  } catch {
    return undefined
  }
}
