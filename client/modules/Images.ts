import { call, type Input } from '@/client/platform/calls'
import { subscribe } from '@/client/platform/subscriptions'
import { FileCollection } from '@/client/platform/uploads'

/** `{ guestId }` is for the photo of somebody who accepts an invitation, and is not signed in yet. */
type Meta = Input<'uploadImage'>[1] | { guestId: string }

export const Images = new FileCollection('Images', (file, meta: Meta) =>
  'guestId' in meta ? call('uploadGuestPhoto', file, meta.guestId) : call('uploadImage', file, meta),
)

// Every screen shows logos and people: these last as long as the page.
subscribe('defaultLogo')
subscribe('allProfileImages')
subscribe('profLogo')
