import { onScopeDispose } from 'vue'
import { profileState } from '../state'

/** The photo and the logo that a screen uploads. They are on their way while the trainer goes on; saving waits. */
export function usePictureUploads() {
  const uploads: Promise<void>[] = []
  // What arrives after its screen has gone would be saved unseen, or by whoever has signed in since.
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  return {
    follow(key: 'profilePhotoImgId' | 'logoImgId', upload: Promise<string | undefined>): void {
      uploads.push(upload.then((id) => {
        if (id && !isLeft) profileState[key] = id
      }))
    },
    /** The ids of the new photo and of the new logo, where there is one. */
    async uploaded(): Promise<[photo: string | undefined, logo: string | undefined]> {
      await Promise.all(uploads)
      return [profileState.profilePhotoImgId, profileState.logoImgId]
    },
  }
}

/** From now on the record says which pictures the trainer has. */
export function forgetPictures(): void {
  profileState.profilePhotoImgId = profileState.logoImgId = undefined
}
