import { drawingAddress, isDrawing } from '@/both/training/drawings'
import { ask, callForId, type Input } from '@/client/platform/connection/calls'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { preparePicture } from '@/client/platform/files/picture'
import { FileCollection } from '@/client/platform/files/uploads'

/** `{ guestId }` is for the photo of somebody who accepts an invitation, and is not signed in yet. */
type Meta = Input<'uploadImage'>[1] | { guestId: string }

class Pictures extends FileCollection<'Images', Meta> {
  override link(id: string | undefined): string | undefined {
    return id && isDrawing(id) ? drawingAddress(id) : super.link(id)
  }
}

const announce = (file: Input<'uploadImage'>[0], meta: Meta) =>
  'guestId' in meta ? ask('uploadGuestPhoto', file, meta.guestId) : callForId('uploadImage', file, meta)

export const Images = new Pictures('Images', announce, preparePicture)

// Every screen shows logos and people, so these subscriptions last as long as the page.
subscribe('defaultLogo')
export const { ready: haveFacesCome } = subscribe('allProfileImages')
export const { ready: haveLogosCome } = subscribe('profLogo')
