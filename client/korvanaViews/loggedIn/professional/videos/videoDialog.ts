import { shallowRef } from 'vue'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { VideoSession } from '@/collections/sessions'

/** The session in the dialog, as it was when the dialog opened: the list may lose it while it is edited. */
export const openedVideo = shallowRef<VideoSession>()

/** Opens the dialog for a video session, or for a new one. */
export function openVideo(video?: VideoSession): Promise<void> {
  openedVideo.value = video
  return openDialog('viewVideoSessionModal')
}
