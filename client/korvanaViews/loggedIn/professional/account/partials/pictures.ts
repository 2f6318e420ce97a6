import { onScopeDispose, watch } from 'vue'
import { profileState } from '../state'

/** The ids of a new photo and a new logo that are uploaded, but not saved yet. */
export interface ChosenPictures {
  profilePhotoImgId?: string
  logoImgId?: string
}

/** Follows the uploads of a photo and a logo, which run while the trainer goes on. `waitForUploads` waits for them. */
export function usePictureUploads(chosen: ChosenPictures) {
  const uploads: Promise<void>[] = []

  // Passes the ids to the theme preview, which shows the new logo, too.
  const show = ({ profilePhotoImgId, logoImgId }: ChosenPictures) =>
    Object.assign(profileState, { profilePhotoImgId, logoImgId })
  watch(chosen, show, { immediate: true })

  // True once the screen was left. A later upload would be saved unseen, or for the next user who signs in.
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
    show({})
  })

  return {
    track(key: keyof ChosenPictures, upload: Promise<string | undefined>): void {
      uploads.push(upload.then((id) => {
        if (id && !isLeft) chosen[key] = id
      }))
    },
    /** Waits for the uploads. Returns the ids of the new photo and the new logo, if there are any. */
    async waitForUploads(): Promise<[photo: string | undefined, logo: string | undefined]> {
      await Promise.all(uploads)
      return [chosen.profilePhotoImgId, chosen.logoImgId]
    },
  }
}
