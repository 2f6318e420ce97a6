import { declareState, temporary } from '@/client/platform/state'

export const galleryState = declareState({
  /** The link of the photo that fills the screen. */
  fullImg: temporary<string>(),
})
