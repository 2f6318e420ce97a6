import type { VideoSession } from '@/collections/sessions'
import { type Content, library } from '../library'
import type { Body } from '../platform/mutation'
import { expectWebLink } from '../rules'

const videoSessions = library<VideoSession>((db) => db.videoSessions)

export const bodies = {
  async addVideoSessionPrivate(body: Body, video: Content<VideoSession>): Promise<string> {
    expectWebLink(video.url)
    return videoSessions.add(body, video)
  },
  async updateVideoSession(body: Body, video: Partial<Content<VideoSession>>, id: string): Promise<void> {
    expectWebLink(video.url)
    await videoSessions.update(body, video, id)
  },
  removeVideoSession: videoSessions.remove,
}
