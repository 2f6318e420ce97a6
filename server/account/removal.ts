import { fullName } from '@/both/people'
import { Refusal } from '@/both/platform/caller'
import { containing, missing, not, oneOf } from '@/both/platform/selector'
import type { FormTemplate } from '@/collections/forms'
import type { Professional } from '@/collections/professionals'
import { closeConversationsOf } from '@/server/chat/shared/leaving'
import { takeOverIfAlone } from '@/server/clients/shared/alone'
import { id } from '@/server/platform/arguments'
import { type Callers, method } from '@/server/platform/declare'
import { removeFiles } from '@/server/platform/files/folder'
import { removeMailsTo } from '@/server/platform/mail/files'
import { again, owed } from '@/server/platform/owed'
import type { TransactionContext } from '@/server/platform/transaction'
import { signLibraries } from './libraries'
import { invitationsTo } from './shared/invitations'

/** A collaborator leaves the team. What he has made for it stays: libraries, plans, sessions, products, invitations. */

type OwnerContext = TransactionContext & { caller: Callers['owner'] }

export const removalMethods = {
  deleteCollaborator: method('owner', [id], deleteCollaborator),
}

export async function deleteCollaborator(context: OwnerContext, memberId: string): Promise<void> {
  const { db, caller: { teamId } } = context
  // Whoever signs up meanwhile finds the team as it is afterwards.
  await context.lock(`places ${teamId}`)
  // Whoever assigns him a client asks for the same lock.
  await context.lock(`trainer ${memberId}`)
  const member = await db.professionals.findOne({ '_id': memberId, 'subscriptionData.teamProfessional': teamId })
  if (!member) throw new Refusal('Este colaborador no es de tu equipo.')
  await leaveClients(context, memberId)

  // His logins end with the account, and with them his open pages and his keys to files.
  await db.accounts.remove(member.userId)
  await db.professionals.remove(memberId)
  await db.professionals.update(teamId, (owner) => void (owner.forms = inherited(owner.forms, member)))
    .catch((error: unknown) => {
      // Where they find no room, he goes all the same: else he could fill his record, and stay.
      if (!(error instanceof Refusal)) throw error
    })
  await takeOverIfAlone(context, teamId)
  await db.secrets.remove(memberId)
  await removeInvitations(context, member)
  await removeNotes(context, [{ owner: memberId }])
  const inherit = (record: { professionalId: string }) => void (record.professionalId = teamId)
  await db.guests.updateAll({ professionalId: memberId }, inherit)
  await db.addons.updateAll({ professionalId: memberId }, inherit)
  // Only its author changes an item, or withdraws a document from the clients: from now on that is the team's owner.
  await signLibraries(context, teamId, memberId, teamId)

  await closeConversationsOf(context, memberId)
  const photos = await db.Images.find({ 'meta.professionalId': memberId, 'meta.type': 'profilePhoto' }, [])
  await removeFiles(context, 'Images', photos.map(({ _id }) => _id))
  context.afterCommit(() => removeMailsTo(context, [member.personalData.email]))
}

/** Clients know a form by its name. What only his own new clients got by itself is not sent to everybody's. */
function inherited(own: FormTemplate[] = [], member: Professional): FormTemplate[] {
  const names = new Set(own.map(({ name }) => name))
  const free = (name: string): string => (names.has(name) ? free(`${name} (${fullName(member)})`) : name)
  return [...own, ...(member.forms ?? []).map((form) => ({ ...form, name: free(form.name), automatic: false }))]
}

/** There may be a million: they go bit by bit, so that others have their turn. */
const notesAtOnce = 500

/** His own notes: nobody else would ever see them, or could remove them. */
const removeNotes = owed('notes of collaborators', async ({ db }, { owner }: { owner: string }) => {
  const notes = await db.calEventsProf.some({ owner, visibilityPublic: not(true) }, notesAtOnce, [])
  await db.calEventsProf.removeAll({ _id: oneOf(notes.map(({ _id }) => _id)) })
  return notes.length < notesAtOnce || again
})

/** They would go on saying that he has an account, and nobody could remove them. */
async function removeInvitations(context: OwnerContext, { guestId, personalData }: Professional): Promise<void> {
  const { db, caller: { teamId } } = context
  const invitations = await invitationsTo(context, personalData.email, teamId, { type: 'collaborator' })
  await db.guests.removeAll({ _id: oneOf([guestId ?? '', ...invitations.map((each) => each._id)]) })
}

/** Nobody works with those in the archive: whoever brings one back says who does. */
async function leaveClients({ db, caller }: OwnerContext, memberId: string): Promise<void> {
  const his = {
    'subscriptionData.professionalId': caller.teamId,
    'subscriptionData.collaboratorId': containing(memberId),
  }
  if (await db.clients.count({ ...his, 'subscriptionData.archived': missing })) {
    throw new Refusal('Este colaborador tiene clientes asignados')
  }
  await db.clients.updateAll(his, ({ subscriptionData }) => {
    subscriptionData.collaboratorId = subscriptionData.collaboratorId?.filter((each) => each !== memberId)
  })
}
