import { declareState, temporary } from '@/client/platform/state'

/** The look that a trainer is choosing, until he saves it. */
export const profileState = declareState({
  priColor: temporary<string>(),
  secColor: temporary<string>(),
  profilePhotoImgId: temporary<string>(),
  logoImgId: temporary<string>(),
})
