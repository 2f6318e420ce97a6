import { z } from 'zod'
import { addTags } from '@/both/clients/mutations'
import { expectPictures } from '@/both/namedFiles'
import { markAccepted } from '@/both/people'
import { notAllowed } from '@/both/platform/caller'
import { mergeTexts, ownChanges } from '@/both/platform/versions'
import { isHeight } from '@/both/rules'
import type { Client } from '@/collections/clients'
import { now } from '@/collections/types'
import { id, lastSeen, optional, readFrom, tags, text } from '@/server/platform/arguments'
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
/** Fields that the forms send beside the texts, and that are not read here. */
type Sheet = Pick<Client, 'tags' | 'imgId'> & Pick<Client['subscriptionData'], 'mode'>
/** Texts as they were stored. Older records need not follow today's rules. */
const stored = z.object({ name: text(), surname: text(), notes: text(), phone: text(), height: text() }).partial()

const tagMany = changeOfMany('tags of clients', (client, { added }: { added: string[] }) => {
  addTags(client, added, now())
  markAccepted(client)
})

export const clientProfileMethods = {
  /**
   * Saves the sheet that trainers and the client share. Fields that are not sent stay as they are. Only trainers change
   * mode and tags, which decide what the client may see and book. Tags that the page did not know of stay too.
   */
  updateClientAccount: method(
    'member',
    [
      profile, optional(z.union([id, z.literal(false)])), optional(tags), optional(tags),
      lastSeen(readFrom<Sheet>()(stored)),
    ],
    async (context, { _id, mode, ...written }, photoId, tags, knownTags, known) => {
      let former: string | undefined
      const changed = await changeClient(context, _id, (client) => {
        const { personalData, evolution } = client
        const { height = evolution.height, ...personal } =
          ownChanges({ ...personalData, height: evolution.height }, written, known)
        const { name, surname } = Object.assign(personalData, personal)
        Object.assign(personalData, { name: name.toUpperCase(), surname: surname.toUpperCase() })
        evolution.height = height
        former = client.imgId
        client.imgId = photoId || former
        if (context.caller.kind === 'trainer') {
          if (mode) client.subscriptionData.mode = mode
          if (tags) client.tags = mergeTexts(tags, knownTags ?? client.tags ?? [], client.tags ?? [])
        }
        client.updatedAt = now()
      })
      // Comes after the change, which refuses trainers who have lost the client. They could not upload the photo
      // either, but that would be the wrong reason to tell them.
      await expectPictures(context, 'profilePhoto', [photoId], { clientId: _id })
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
