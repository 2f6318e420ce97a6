import type { VideoSession } from '@/collections/sessions'
import { type Content, library } from '../library'
import type { MutationContext } from '../platform/mutation'
import { expectWebLink } from '../rules'

type Written = Partial<Content<VideoSession>>

const videoSessions = library<VideoSession>((db) => db.videoSessions)

export const mutations = {
  async addVideoSessionPrivate(context: MutationContext, video: Content<VideoSession>): Promise<string> {
    expectWebLink(video.url)
    return videoSessions.add(context, video)
  },
  async updateVideoSession(context: MutationContext, video: Written, id: string, known?: Written): Promise<void> {
    expectWebLink(video.url)
    await videoSessions.update(context, video, id, known)
  },
  removeVideoSession: videoSessions.remove,
}
