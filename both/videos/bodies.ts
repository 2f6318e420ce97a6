import type { VideoSession } from '@/collections/sessions'
import { library } from '../library'

const videoSessions = library<VideoSession>((db) => db.videoSessions)

export const bodies = {
  addVideoSessionPrivate: videoSessions.add,
  updateVideoSession: videoSessions.update,
  removeVideoSession: videoSessions.remove,
}
