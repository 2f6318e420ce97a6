import { readFile } from 'node:fs/promises'
import type { ImageMeta } from '@/collections/files'
import type { Context } from '@/server/platform/declare'
import { pathOf } from '@/server/platform/files/folder'
import { withoutLocation } from '@/server/platform/files/location'
import { isPublic, mayRead } from '@/server/platform/files/rights'
import { shownFile } from '@/server/platform/files/standIns'
import type { Mail } from '@/server/platform/mail/mail'

/** Pictures of a mailed sheet. Mail programs cannot sign in: uploaded pictures are attached, and public ones linked. */

const uploaded = /^\/files\/Images\/([\w-]{1,64})$/
const ownPicture = /^\/(img|icon)\/[\w./-]+$/
const videoStill = /^https:\/\/(img\.youtube\.com|i\.ytimg\.com)\/vi\/[\w-]{11}\/\w+\.jpg$/

/** Bytes of all pictures together. Mail servers refuse much more, so further pictures are left out. */
const heaviest = 12_000_000
const mostPictures = 200

interface Pictures {
  /** Where the mail finds each picture, by the picture's address on the page. */
  sources: Map<string, string>
  attachments: NonNullable<Mail['attachments']>
}

/** True if the recipient may not see the picture, even if the sender may. Body photos are never mailed. */
const isPrivate = ({ type, clientId }: ImageMeta, recipient: string) =>
  type === 'bodyPhoto' || (!!clientId && clientId !== recipient)

export async function picturesForMail(
  context: Context<'member'>,
  clientId: string,
  addresses: Set<string>,
): Promise<Pictures> {
  const { db, caller, settings } = context
  const { sources, attachments }: Pictures = { sources: new Map(), attachments: [] }
  let weight = 0
  for (const address of [...addresses].slice(0, mostPictures)) {
    const path = address.replace(/^\w+:\/\/[^/]+/, '').split('?')[0] ?? ''
    if (videoStill.test(address)) sources.set(address, address)
    if (ownPicture.test(path)) sources.set(address, settings.ROOT_URL + path)

    const [, fileId] = uploaded.exec(path) ?? []
    const named = fileId ? await db.Images.get(fileId) : undefined
    const file = named && await shownFile(context, named)
    if (!file || weight + file.size > heaviest) continue
    if (isPrivate(named.meta, clientId)) continue
    if (!(await isPublic(context, named)) && !(await mayRead(db, caller, 'Images', named))) continue
    const cid = `${attachments.length}@korvana`
    const stored = await readFile(pathOf(context, file._id))
    // A file of an earlier version may still contain the place where the photo was taken.
    const content = (!file.isClean && withoutLocation[file.type]?.(stored)) || stored
    attachments.push({ cid, filename: file.name, contentType: file.type, content })
    sources.set(address, `cid:${cid}`)
    weight += file.size
  }
  return { sources, attachments }
}
