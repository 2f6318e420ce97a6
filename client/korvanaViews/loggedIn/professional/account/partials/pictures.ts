import { onScopeDispose, watch } from 'vue'
import { profileState } from '../state'

/** The ids of a new photo and a new logo, while a draft holds them. */
export interface ChosenPictures {
  profilePhotoImgId?: string
  logoImgId?: string
}

/** The photo and the logo that a screen uploads. They are on their way while the trainer goes on; saving waits. */
export function usePictureUploads(chosen: ChosenPictures) {
  const uploads: Promise<void>[] = []

  // What is drawn beside the form shows them too.
  const show = ({ profilePhotoImgId, logoImgId }: ChosenPictures) =>
    Object.assign(profileState, { profilePhotoImgId, logoImgId })
  watch(chosen, show, { immediate: true })

  // What arrives after its screen has gone would be saved unseen, or by whoever has signed in since.
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
    show({})
  })

  return {
    follow(key: keyof ChosenPictures, upload: Promise<string | undefined>): void {
      uploads.push(upload.then((id) => {
        if (id && !isLeft) chosen[key] = id
      }))
    },
    /** The ids of the new photo and of the new logo, where there is one. */
    async uploaded(): Promise<[photo: string | undefined, logo: string | undefined]> {
      await Promise.all(uploads)
      return [chosen.profilePhotoImgId, chosen.logoImgId]
    },
  }
}
