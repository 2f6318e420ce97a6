import { declareState, temporary } from '@/client/platform/state'

export const galleryState = declareState({
  /** The address of the photo that fills the screen. */
  fullImg: temporary<string>(),
})
