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
import { again, outboxWork } from '@/server/platform/outbox'
import type { TransactionContext } from '@/server/platform/transaction'
import { signLibraries } from './libraries'
import { emailKey } from './shared/addresses'
import { invitationsTo } from './shared/invitations'

/** Removes a collaborator. What they made for the team stays: libraries, plans, sessions, products, invitations. */

type OwnerContext = TransactionContext & { caller: Callers['owner'] }

export const removalMethods = {
  deleteCollaborator: method('owner', [id], deleteCollaborator),
}

export async function deleteCollaborator(context: OwnerContext, memberId: string): Promise<void> {
  const { db, caller: { teamId } } = context
  // Sign-ups take this lock too, and so see the team as it is afterwards.
  await context.lock(`places ${teamId}`)
  // Assigning a client to a trainer takes this lock too.
  await context.lock(`trainer ${memberId}`)
  const member = await db.professionals.findOne({ '_id': memberId, 'subscriptionData.teamProfessional': teamId })
  if (!member) throw new Refusal('Este colaborador no es de tu equipo.')
  await leaveClients(context, memberId)

  // The logins end with the account, and with them open pages and the access to files.
  await db.accounts.remove(member.userId)
  await db.professionals.remove(memberId)
  await db.professionals.update(teamId, (owner) => void (owner.forms = inherited(owner.forms, member)))
    .catch((error: unknown) => {
      // Without room for the forms the member goes all the same: a full record must not keep anybody in the team.
      if (!(error instanceof Refusal)) throw error
    })
  await takeOverIfAlone(context, teamId)
  await db.secrets.remove(memberId)
  await removeInvitations(context, member)
  await removeNotes(context, [{ owner: memberId }])
  const inherit = (record: { professionalId: string }) => void (record.professionalId = teamId)
  await db.guests.updateAll({ professionalId: memberId }, inherit)
  await db.addons.updateAll({ professionalId: memberId }, inherit)
  // Only the author may change an item, or withdraw a document from clients. So the team's owner becomes the author.
  await signLibraries(context, teamId, memberId, teamId)

  await closeConversationsOf(context, memberId)
  const photos = await db.Images.find({ 'meta.professionalId': memberId, 'meta.type': 'profilePhoto' }, [])
  await removeFiles(context, 'Images', photos.map(({ _id }) => _id))
  context.afterCommit(() => removeMailsTo(context, [member.personalData.email]))
}

/**
 * Returns the owner's forms with those of a former member. Names stay unique, since clients know a form by its name.
 * None is sent automatically any more, since that was meant for the member's own new clients.
 */
function inherited(own: FormTemplate[] = [], member: Professional): FormTemplate[] {
  const names = new Set(own.map(({ name }) => name))
  const free = (name: string): string => (names.has(name) ? free(`${name} (${fullName(member)})`) : name)
  return [...own, ...(member.forms ?? []).map((form) => ({ ...form, name: free(form.name), automatic: false }))]
}

/** Notes that are deleted at once. There may be a million, and others have to get their turn. */
const notesAtOnce = 500

/** Deletes the private notes of a former collaborator, which nobody else could see or delete. */
const removeNotes = outboxWork('notes of collaborators', async ({ db }, { owner }: { owner: string }) => {
  const notes = await db.calEventsProf.some({ owner, visibilityPublic: not(true) }, notesAtOnce, [])
  await db.calEventsProf.removeAll({ _id: oneOf(notes.map(({ _id }) => _id)) })
  return notes.length < notesAtOnce || again
})

/**
 * Deletes the invitations of a former member. They would still show an account, and nobody could delete them. They have
 * the address with which the person joined, which may have changed since: an open one there is for a successor.
 */
async function removeInvitations(context: OwnerContext, { guestId, personalData }: Professional): Promise<void> {
  const { db, caller: { teamId } } = context
  const invitations = await invitationsTo(context, personalData.email, teamId, { type: 'collaborator' }, guestId)
  const present = emailKey(personalData.email)
  const own = invitations.filter(({ email, enrolledAt }) => enrolledAt || emailKey(email) === present)
  await db.guests.removeAll({ _id: oneOf(own.map(({ _id }) => _id)) })
}

/** Takes a member away from archived clients, who get a new trainer on coming back. Refuses if any is active. */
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
