import { z } from 'zod'
import { expectPictures } from '@/both/namedFiles'
import { storedName } from '@/both/people'
import { Refusal } from '@/both/platform/caller'
import { before, missing } from '@/both/platform/selector'
import { ownChanges } from '@/both/platform/versions'
import type { Professional } from '@/collections/professionals'
import { updateConversations } from '@/server/chat/shared/conversations'
import { day, id, lastSeen, optional, readFrom, text } from '@/server/platform/arguments'
import { type Context, expectOwn, method } from '@/server/platform/declare'
import { removeFiles } from '@/server/platform/files/folder'
import { replacePicture } from '@/server/platform/files/standIns'
import { signLibraries } from './libraries'

/** Changes what trainers tell about themselves, their pictures, and the look of their brand. */

const filled = (longest: number) => text(longest).transform((typed) => typed.trim()).refine(Boolean)
const colour = z.string().regex(/^#[\da-f]{6}$/i)

const theme = z.object({ professionalId: optional(id), colorBackground: optional(colour), colorText: optional(colour) })
const profile = theme.extend({
  name: filled(100),
  surname: filled(100),
  phone: filled(50),
  birthdate: day,
  description: optional(text()),
  businessNumber: optional(z.enum(['1-5', '6-15', '16-30', '31-50', '+50', 'noClients', 'noPorfessional'])),
  mode: optional(z.enum(['remote', 'presential', 'hybrid'])),
}).partial()
/** The form's former texts. These need not follow the rules above, since older records do not. */
const stored = z.object({
  name: text(), surname: text(), phone: text(), birthdate: text(), description: text(),
}).partial()

/** Removes the fields that a page has not sent, so that they stay as they are. */
const sent = <T extends object>(fields: T): Partial<T> =>
  Object.assign({}, ...Object.entries(fields).map(([name, value]) => value !== undefined && { [name]: value }))

/** The `Images` ids of the new pictures. Where there is none, the present picture stays. */
type Pictures = NonNullable<Professional['personalData']['images']>
const places = [['profileId', 'profilePhoto'], ['logoId', 'logo']] as const

/** Changes the caller's own record and pictures in one step. */
async function changeOwn(
  context: Context<'trainer'>,
  change: (trainer: Professional) => void,
  pictures: Pictures = {},
): Promise<void> {
  const { db, caller: { trainerId, teamId } } = context
  for (const [place, type] of places) await expectPictures(context, type, [pictures[place]])

  let former: Pictures = {}
  let formerName = ''
  const trainer = await db.professionals.update(trainerId, (stored) => {
    formerName = storedName(stored)
    change(stored)
    former = stored.personalData.images ?? {}
    stored.personalData.images = { ...former, ...sent(pictures) }
  })
  if (!trainer) throw new Refusal('No encontramos tu perfil.')

  for (const [place, type] of places) {
    await replacePicture(context, pictures[place], former[place])
    const present = pictures[place] && await db.Images.get(pictures[place])
    // Once the new picture has arrived, deletes the former one, and any others that were tried before it.
    if (!present || present.standIn) continue
    const own = { 'meta.professionalId': trainerId, 'meta.type': type, 'standIn': missing }
    const earlier = await db.Images.find({ ...own, 'meta.createdAt': before(present.meta.createdAt) }, [])
    await removeFiles(context, 'Images', earlier.map(({ _id }) => _id))
  }
  const ownerName = storedName(trainer)
  await updateConversations(context, trainerId, { Name: ownerName, Image: trainer.personalData.images?.profileId })
  if (ownerName !== formerName) await signLibraries(context, teamId, trainerId)
}

export const profileMethods = {
  updateProfessionalProfile: method(
    'trainer',
    [profile, optional(id), optional(id), lastSeen(readFrom<Pick<Professional['subscriptionData'], 'mode'>>()(stored))],
    async (context, { professionalId, mode, colorBackground, colorText, ...texts }, profileId, logoId, known) => {
      expectOwn(professionalId, context.caller.trainerId)
      const change = ({ personalData, subscriptionData }: Professional) => {
        Object.assign(personalData, ownChanges(personalData, sent(texts), known), sent({ colorBackground, colorText }))
        Object.assign(subscriptionData, sent({ mode }))
      }
      await changeOwn(context, change, { profileId, logoId })
    },
  ),

  updateLogoOrImage: method(
    'trainer',
    [optional(id), optional(id), optional(id)],
    async (context, professionalId, profileId, logoId) => {
      expectOwn(professionalId, context.caller.trainerId)
      await changeOwn(context, () => {}, { profileId, logoId })
    },
  ),

  updateTheme: method('trainer', [theme], async (context, { professionalId, ...colours }) => {
    expectOwn(professionalId, context.caller.trainerId)
    await changeOwn(context, ({ personalData }) => void Object.assign(personalData, sent(colours)))
  }),

}
