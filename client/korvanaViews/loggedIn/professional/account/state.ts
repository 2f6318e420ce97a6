import type { MemberRow } from '@/both/account/rows'
import { declareState, temporary } from '@/client/platform/state'

/** The ids of pictures that are chosen, but not saved yet. */
export const profileState = declareState({
  profilePhotoImgId: temporary<string>(),
  logoImgId: temporary<string>(),
})

export const teamState = declareState({
  /** The team member whose details are open. */
  selectedCollaborator: temporary<MemberRow>(),
})
