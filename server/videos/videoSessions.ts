import { z } from 'zod'
import { listed, usable } from '@/both/library'
import { containingAny, not } from '@/both/selector'
import { bodies } from '@/both/videos/bodies'
import type { Client } from '@/collections/clients'
import { description, id, itemName, tags, videoUrl } from '@/server/platform/arguments'
import { forTrainers } from '@/server/platform/bodies'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

/** Recorded classes, for all clients or for those with some tags. */

const videoSession = z.object({
  name: itemName,
  url: videoUrl,
  description,
  tags,
  visibility: z.union([z.literal(-1), tags]),
})

export const videoSessionMethods = {
  addVideoSessionPrivate: forTrainers([videoSession], bodies.addVideoSessionPrivate),
  updateVideoSession: forTrainers([videoSession.partial(), id], bodies.updateVideoSession),
  removeVideoSession: forTrainers([id], bodies.removeVideoSession),
}

export const videoSessionPublications = {
  /** Without their descriptions. */
  videoSessions: publication('trainer', [], ({ caller }) => [
    query('videoSessions', usable(caller), [...listed, 'url', 'tags', 'visibility']),
  ]),

  videoSessionById: publication('trainer', [id], ({ caller }, _id) => [
    query('videoSessions', { ...usable(caller), _id }),
  ]),

  /** The classes of the client's team that are for everybody, or for one of his tags. */
  videoSessionsClient: publication('client', [], async ({ caller, follow }) => {
    const [client] = await follow<Pick<Client, 'tags'>>(query('clients', { _id: caller.clientId }, ['tags']))
    const anyOf = [{ visibility: -1 } as const, { visibility: containingAny(client?.tags ?? []) }]
    const watchable = { team: caller.teamId, removed: not(true), anyOf }
    return [query('videoSessions', watchable, ['name', 'url', 'description', 'tags', 'createdAt'])]
  }),
}
