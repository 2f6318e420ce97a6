import { z } from 'zod'
import { type Content, listed, usable } from '@/both/library'
import { containingAny, missing, not, searching, tagged } from '@/both/platform/selector'
import { mutations } from '@/both/videos/mutations'
import type { VideoSession } from '@/collections/sessions'
import { count, description, id, itemName, lastSeen, shapeOf, tags, text, videoUrl } from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { trainerMutation } from '@/server/platform/mutations'

/** Recorded classes, for all clients or for those with some tags. */

const videoSession = shapeOf<Content<VideoSession>>()({
  name: itemName,
  url: videoUrl,
  description,
  tags,
  visibility: z.union([z.literal(-1), tags]),
})

export const videoSessionMethods = {
  addVideoSessionPrivate: trainerMutation([videoSession], mutations.addVideoSessionPrivate),
  updateVideoSession: trainerMutation(
    [videoSession.partial(), id, lastSeen(videoSession.partial())], mutations.updateVideoSession,
  ),
  removeVideoSession: trainerMutation([id], mutations.removeVideoSession),
}

const firstPage = 12
const longestList = 2000

export const videoSessionPublications = {
  /** Classes without their descriptions. */
  videoSessions: publication('trainer', [], ({ caller }) => [
    query('videoSessions', usable(caller), [...listed, 'url', 'tags', 'visibility']),
  ]),

  /** The newest classes first, so that one that was just added is never cut off. */
  allVideoSessions: publication(
    'trainer',
    [text(500), count, tags, z.enum(['and', 'or'])],
    ({ caller }, keyword, limit, chosen, combination) => {
      const found = { name: searching(keyword), tags: tagged(chosen, combination) }
      const cut = { order: '-createdAt', limit: Math.min(limit || firstPage, longestList) } as const
      return [query('videoSessions', { ...usable(caller), ...found }, undefined, cut)]
    },
  ),

  videoSessionById: publication('trainer', [id], ({ caller }, _id) => [
    query('videoSessions', { ...usable(caller), _id }),
  ]),

  /** Classes of the client's team for everybody, or for one of the client's tags. An archived client gets none. */
  videoSessionsClient: publication('client', [], async ({ caller, follow }) => {
    const active = { '_id': caller.clientId, 'subscriptionData.archived': missing }
    const [client] = await follow(query('clients', active, ['tags']))
    if (!client) return []
    const anyOf = [{ visibility: -1 } as const, { visibility: containingAny(client.tags ?? []) }]
    const watchable = { team: caller.teamId, removed: not(true), anyOf }
    return [query('videoSessions', watchable, ['name', 'url', 'description', 'tags', 'createdAt'])]
  }),
}
