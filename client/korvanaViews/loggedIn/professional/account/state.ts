import { declareState, temporary } from '@/client/platform/state'
import type { Professional } from '@/collections/professionals'

/** The pictures that a person is choosing, until they are saved. */
export const profileState = declareState({
  profilePhotoImgId: temporary<string>(),
  logoImgId: temporary<string>(),
})

export const teamState = declareState({
  /** The member whose card is shown. */
  selectedCollaborator: temporary<Professional>(),
})
