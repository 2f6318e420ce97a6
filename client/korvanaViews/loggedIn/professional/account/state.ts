import type { MemberRow } from '@/both/account/rows'
import { declareState, temporary } from '@/client/platform/state'

/** The pictures that a person is choosing, until they are saved. */
export const profileState = declareState({
  profilePhotoImgId: temporary<string>(),
  logoImgId: temporary<string>(),
})

export const teamState = declareState({
  /** The member whose card is shown. */
  selectedCollaborator: temporary<MemberRow>(),
})
