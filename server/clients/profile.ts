import { z } from 'zod'
import { addTags } from '@/both/clients/mutations'
import { expectPictures } from '@/both/namedFiles'
import { markAccepted } from '@/both/people'
import { notAllowed } from '@/both/platform/caller'
import { followEach } from '@/both/platform/versions'
import { isHeight } from '@/both/rules'
import { now } from '@/collections/types'
import { id, optional, tags, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { replacePicture } from '@/server/platform/files/standIns'
import { updateClientConversations } from './conversations'
import { changeClient, expectReach } from './shared/change'
import { changeOfMany } from './shared/changeMany'
import { gatherClientTags } from './shared/teamClients'

export const personName = text(100).refine((typed) => typed.trim())

const profile = z.object({
  name: personName,
  surname: personName,
  notes: text(),
  phone: text(50),
  height: text(20).refine(isHeight),
  mode: optional(z.enum(['remote', 'presential', 'hybrid'])),
}).partial().extend({ _id: id })

const tagMany = changeOfMany('tags of clients', (client, { added }: { added: string[] }) => {
  addTags(client, added, now())
  markAccepted(client)
})

export const clientProfileMethods = {
  /**
   * What trainers and clients write on the same sheet. Whatever is not sent stays as it is. Mode and tags are the
   * trainers' business: what a client may see and book hangs on them. Tags that the page did not know of stay too.
   */
  updateClientAccount: method(
    'member',
    [profile, optional(z.union([id, z.literal(false)])), optional(tags), optional(tags)],
    async (context, { _id, height, mode, ...personal }, photoId, tags, knownTags) => {
      await expectPictures(context, 'profilePhoto', [photoId], { clientId: _id })
      let former: string | undefined
      const changed = await changeClient(context, _id, (client) => {
        const { name, surname } = Object.assign(client.personalData, personal)
        Object.assign(client.personalData, { name: name.toUpperCase(), surname: surname.toUpperCase() })
        client.evolution.height = height ?? client.evolution.height
        former = client.imgId
        client.imgId = photoId || former
        if (context.caller.kind === 'trainer') {
          if (mode) client.subscriptionData.mode = mode
          if (tags) client.tags = followEach(tags, knownTags ?? client.tags ?? [], client.tags ?? [])
        }
        client.updatedAt = now()
      })
      await replacePicture(context, changed.imgId, former)
      await updateClientConversations(context, changed)
    },
  ),

  addMultiTagsClient: method('trainer', [tags, z.array(id).max(10_000)], async (context, added, clientIds) => {
    const chosen = [...new Set(clientIds)]
    await expectReach(context, chosen)
    await tagMany(context, chosen, { added })
  }),

  /** Gathers the tags of the team's clients, by which lists are filtered. To be called after a change of tags. */
  updateClientTagsOfProfessional: method('trainer', [optional(id)], async (context, teamId) => {
    const { caller } = context
    if (teamId && teamId !== caller.teamId) throw notAllowed()
    await gatherClientTags(context, caller.teamId)
  }),
}
