import { ref, shallowReactive } from 'vue'
import { keep, kept } from '../device/database'
import { ownTab } from '../device/tabs'
import { keptFor } from '../drafts/kept'

/** Stores photos on this device until all of their bytes have reached the server. */

/** A photo as it is stored. It has bytes instead of a `File`, which Safari's private windows cannot store. */
interface KeptFile {
  name: string
  type: string
  bytes: ArrayBuffer
  /** The account that has chosen the photo. No other may send it or see it here. */
  accountId: string
  /** When the photo was chosen. Photos are sent in this order. */
  at: number
  /** The tab in which it was chosen (`tabs.ts`). */
  tab?: string
}

/** Photos that may be stored at the same time, some 100 MB. Any further upload ends with its page. */
const mostStored = 20

/** The ids of all stored photos that this page knows. */
const storedIds = new Set<string>()

/** The ids of photos whose upload takes so long that nobody waits for it on the screen any more. */
export const waitingFiles = shallowReactive(new Set<string>())

/** Local addresses of the pictures that this page has sent or found on the device. Used until it has the server's. */
const addresses = shallowReactive(new Map<string, string>())
export const addressHere = (id: string): string | undefined => addresses.get(id)

/** True once the stored photos have been read. Until then a picture may be on the device or on the server. */
export const isDeviceRead = ref(false)

/** Stores a photo. Returns whether the device has room for it. */
export async function keepFile(id: string, file: File, accountId: string): Promise<boolean> {
  addresses.set(id, URL.createObjectURL(file))
  if (storedIds.size >= mostStored) return false
  storedIds.add(id)
  try {
    const { name, type } = file
    const entry: KeptFile = { name, type, bytes: await file.arrayBuffer(), accountId, at: Date.now(), tab: ownTab() }
    if (await keep('files', id, entry)) return true
  } catch (error) {
    console.warn('The photo cannot be read', error)
  }
  storedIds.delete(id)
  return false
}

/** Deletes a photo from the device, because it has arrived or never will. */
export function dropFile(id: string): void {
  waitingFiles.delete(id)
  if (storedIds.delete(id)) void keep('files', id, undefined)
}

/** Removes the local address of a picture, so that a refused one is no longer shown. */
export function hidePicture(id: string): void {
  const address = addresses.get(id)
  if (address) URL.revokeObjectURL(address)
  addresses.delete(id)
}

/** Returns the photos that earlier pages of this account have left, or only those of the tab `from`, oldest first. */
export async function takeUpFiles(accountId: string, from?: string): Promise<[id: string, file: File][]> {
  const left: [string, File][] = []
  const found = [...(await kept<KeptFile>('files'))].toSorted(([, one], [, other]) => one.at - other.at)
  for (const [id, { name, type, bytes, accountId: owner, at, tab }] of found) {
    if (storedIds.has(id) || (from && tab !== from)) continue
    if (owner !== accountId) {
      // Another account's photos wait for their owner, but not longer than a month.
      if (at + keptFor < Date.now()) void keep('files', id, undefined)
      continue
    }
    const file = new File([bytes], name, { type })
    storedIds.add(id)
    waitingFiles.add(id)
    addresses.set(id, URL.createObjectURL(file))
    left.push([id, file])
  }
  isDeviceRead.value = true
  return left
}

const filesOf = async (accountId: string): Promise<string[]> =>
  [...await kept<KeptFile>('files')].flatMap(([id, file]) => (file.accountId === accountId ? id : []))

export const hasFilesOf = async (accountId: string): Promise<boolean> => (await filesOf(accountId)).length > 0

/** Deletes the photos of an account that signs out. Returns their ids, since they will never arrive. */
export async function dropFilesOf(accountId: string): Promise<string[]> {
  const lost = await filesOf(accountId)
  for (const id of lost) void keep('files', id, undefined)
  return lost
}

/** Removes all photos from this page, since its user has changed. On the device they stay until their owner is back. */
export function forgetFiles(): void {
  isDeviceRead.value = false
  storedIds.clear()
  waitingFiles.clear()
  for (const id of addresses.keys()) hidePicture(id)
}
