import { ref, shallowReactive } from 'vue'
import { keep, kept } from '../device/database'
import { ownTab } from '../device/tabs'
import { keptFor } from '../drafts/kept'

/** Photos that lie on this device until all of their bytes have arrived. */

/** Safari's private windows store no `File`. */
interface KeptFile {
  name: string
  type: string
  bytes: ArrayBuffer
  /** Only this account sends it, and sees it here. */
  accountId: string
  /** The moment of the choice: they go out in this order. */
  at: number
  /** Where it was chosen (`tabs.ts`). */
  tab?: string
}

/** Some 100 MB. Beyond that an upload lives as long as its page. */
const most = 20

/** What this page knows to lie on the device. */
const held = new Set<string>()

/** Those whose upload takes so long that nobody sits before the page for it any more. */
export const waitingFiles = shallowReactive(new Set<string>())

/** Where this page has the pictures that it has sent or found here, for as long as it lacks the server's. */
const addresses = shallowReactive(new Map<string, string>())
export const addressHere = (id: string): string | undefined => addresses.get(id)

/** Until then nobody knows whether a picture lies here or on the server. */
export const isDeviceRead = ref(false)

/** Says whether the device has room for it. */
export async function keepFile(id: string, file: File, accountId: string): Promise<boolean> {
  addresses.set(id, URL.createObjectURL(file))
  if (held.size >= most) return false
  held.add(id)
  try {
    const { name, type } = file
    const entry: KeptFile = { name, type, bytes: await file.arrayBuffer(), accountId, at: Date.now(), tab: ownTab() }
    if (await keep('files', id, entry)) return true
  } catch (error) {
    console.warn('The photo cannot be read', error)
  }
  held.delete(id)
  return false
}

/** It has arrived, or never will. */
export function dropFile(id: string): void {
  waitingFiles.delete(id)
  if (held.delete(id)) void keep('files', id, undefined)
}

/** A refused picture shows no longer. */
export function hidePicture(id: string): void {
  const address = addresses.get(id)
  if (address) URL.revokeObjectURL(address)
  addresses.delete(id)
}

/** What earlier pages of this account have left behind, or only what `from` has, in its order. */
export async function takeUpFiles(accountId: string, from?: string): Promise<[id: string, file: File][]> {
  const left: [string, File][] = []
  const found = [...(await kept<KeptFile>('files'))].toSorted(([, one], [, other]) => one.at - other.at)
  for (const [id, { name, type, bytes, accountId: owner, at, tab }] of found) {
    if (held.has(id) || (from && tab !== from)) continue
    if (owner !== accountId) {
      // Who was here before may be back, but not after a month.
      if (at + keptFor < Date.now()) void keep('files', id, undefined)
      continue
    }
    const file = new File([bytes], name, { type })
    held.add(id)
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

/** Its owner signs out. Gives the ids of those that will never arrive. */
export async function dropFilesOf(accountId: string): Promise<string[]> {
  const lost = await filesOf(accountId)
  for (const id of lost) void keep('files', id, undefined)
  return lost
}

/** The page is somebody else's, or nobody's. On the device they wait for their owner, who may be back on this page. */
export function forgetFiles(): void {
  isDeviceRead.value = false
  held.clear()
  waitingFiles.clear()
  for (const id of addresses.keys()) hidePicture(id)
}
