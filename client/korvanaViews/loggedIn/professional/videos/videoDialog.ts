import { shallowRef } from 'vue'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { VideoSession } from '@/collections/sessions'

/** What the dialog was opened on, as it was then: the list may lose it while it is being changed. */
export const openedVideo = shallowRef<VideoSession>()

/** Without a video session, a new one is written. */
export function openVideo(video?: VideoSession): Promise<void> {
  openedVideo.value = video
  return openDialog('viewVideoSessionModal')
}
