import { declareState, temporary } from '@/client/platform/state'
import type { Professional } from '@/collections/professionals'

/** The look that a trainer is choosing, until he saves it. */
export const profileState = declareState({
  priColor: temporary<string>(),
  secColor: temporary<string>(),
  profilePhotoImgId: temporary<string>(),
  logoImgId: temporary<string>(),
})

export const teamState = declareState({
  /** The member whose card is shown. */
  selectedCollaborator: temporary<Professional>(),
})
