import { z } from 'zod'
import { mostParticipants } from '@/both/agenda/booking'
import { sessionParts } from '@/both/agenda/parts'
import { teamOf } from '@/both/people'
import { notAllowed, Refusal } from '@/both/platform/caller'
import { oneOf } from '@/both/platform/selector'
import { mergeTexts, ownChanges } from '@/both/platform/versions'
import { outOfReach, reaches } from '@/both/rights'
import { reviewCompliance } from '@/server/planning/shared/compliance'
import { checkRepetition, markNewTasks } from '@/server/planning/shared/planned'
import {
  count, description, flag, id, instant, lastSeen, optional, readFrom, tags, text, videoUrl,
} from '@/server/platform/arguments'
import { type Context, method } from '@/server/platform/declare'
import { invite, tellChange } from './shared/news'
import { addSessions, changeSession, checkSession, type SessionForm } from './shared/sessions'
import { timeZone } from './shared/zones'

/** Methods by which trainers plan, change and delete live sessions. */

const clientIds = z.array(id).max(mostParticipants).transform((ids) => [...new Set(ids)])
const places = z.union([count, z.string().max(6).regex(/^\d*$/)])

/** Arguments that `createMeeting` and `editMeeting` have in common. */
const audience = z.union([z.literal('public'), tags])
const outline = [
  text(500), description, instant, count, timeZone, clientIds, videoUrl.trim(), z.enum(['online', 'face2face']),
  optional(z.enum(['session', 'live'])), flag, places,
] as const

const repetitions = z.array(z.object({ day: instant, date: instant })).max(10_000).nullish()
  .transform((given) => given ?? [])

const fields = sessionParts.flat()
/**
 * The trainer's changes: `opened` has the participants with which the editor was opened, `changed` the other fields
 * that were edited.
 */
const editing = lastSeen(z.object({
  opened: clientIds,
  changed: z.array(z.enum(fields)).max(fields.length),
  /** The values with which the editor was opened, of fields that take work to rewrite. Newer ones are not replaced. */
  known: lastSeen(readFrom<SessionForm>()(
    z.object({ title: text(500), details: description, date: instant, joinURL: videoUrl.trim() }),
  )),
  /** The trainer who takes the session over. */
  owner: optional(id),
}))

/**
 * Refuses unless the caller may hand the session over to this trainer. Only the owner may, for example after a trainer
 * has left.
 */
async function expectMayHandOver(context: Context<'trainer'>, trainerId: string): Promise<void> {
  const { db, caller: { role, teamId } } = context
  if (role !== 'professional') throw notAllowed()
  // The lock keeps the trainer from being removed from the team before the commit.
  await context.lock(`trainer ${trainerId}`)
  const heir = await db.professionals.get(trainerId, ['subscriptionData.teamProfessional'])
  if (!heir || teamOf(heir) !== teamId) throw new Refusal('Este entrenador no es de tu equipo.')
}

/** Returns the chosen clients without those deleted meanwhile. Refuses if the caller does not reach all of them. */
async function guestsAmong({ db, caller }: Context<'trainer'>, chosen: string[]): Promise<string[]> {
  const clients = await db.clients.find({ _id: oneOf(chosen) }, ['subscriptionData'])
  const guests = new Set(clients.filter((client) => reaches(caller, client)).map(({ _id }) => _id))
  if (guests.size < clients.length || (chosen.length && !guests.size)) throw outOfReach()
  return chosen.filter((clientId) => guests.has(clientId))
}

export const meetingMethods = {
  /** Creates a session, and another one like it for each repetition. Returns the id of the first. */
  createMeeting: method(
    'trainer',
    [audience, instant, ...outline, repetitions],
    async (
      context, forTags, day, title, details, date, duration, zone, chosen, joinURL, sessionType, source,
      isPublic, limit, repetitions,
    ) => {
      checkRepetition(repetitions.length)
      const participants = await guestsAmong(context, chosen)

      // Comes first, because reading many clients takes a while, and everybody else waits once something is written.
      await markNewTasks(context, participants)
      const form = {
        title, details, date, day, duration, timeZone: zone, participants, joinURL, sessionType, source,
        public: isPublic, limit, tags: forTags,
      } satisfies Record<keyof SessionForm, unknown>
      const sessions = await addSessions(context, [form, ...repetitions.map((when) => ({ ...form, ...when }))])
      invite(context, participants, sessions)
      return sessions[0]!._id
    },
  ),

  /**
   * Applies only the trainer's own changes, so that bookings, cancellations and edits made meanwhile stay. Without
   * `edit`, the whole session is overwritten.
   */
  editMeeting: method(
    'trainer',
    [audience, instant, id, ...outline, editing],
    async (
      context, forTags, day, sessionId, title, details, date, duration, zone, chosen, joinURL, sessionType, source,
      isPublic, limit, edit,
    ) => {
      const { db, caller } = context
      const stored = edit ? undefined : await db.liveSessions.get(sessionId, ['participants'])
      const { opened = stored?.participants ?? [], changed = fields, known, owner } = edit ?? {}
      if (owner) await expectMayHandOver(context, owner)
      const added = await guestsAmong(context, chosen.filter((clientId) => !opened.includes(clientId)))
      const kept = opened.filter((clientId) => chosen.includes(clientId))
      const dropped = opened.filter((clientId) => !chosen.includes(clientId))
      const leaving = await db.clients.find({ _id: oneOf(dropped) }, ['subscriptionData'])
      const foreign = new Set(leaving.filter((client) => !reaches(caller, client)).map(({ _id }) => _id))

      const written = {
        title, details, date, day, duration, timeZone: zone, joinURL, sessionType, source, public: isPublic, limit,
        tags: forTags,
      }
      const edited = await changeSession(context, sessionId, (session) => {
        // Another trainer's client may have cancelled meanwhile, but this trainer may not remove them.
        if (session.participants.some((clientId) => foreign.has(clientId))) throw outOfReach()
        const changes = Object.fromEntries(changed.map((field) => [field, written[field]]))
        // Called only to refuse if newer values would be overwritten. `changes` are written whole, since the fields of
        // one part stay together.
        ownChanges(session, changes, known && { ...changes, ...known })
        const participants = mergeTexts([...kept, ...added], opened, session.participants)
        checkSession(Object.assign(session, changes, { participants }, owner && { owner }))
      })
      const { before, after } = edited
      const invited = added.filter((clientId) => !before.participants.includes(clientId))
      reviewCompliance(context, before.participants)
      await markNewTasks(context, invited)
      invite(context, invited, [after])
      await tellChange(context, edited)
    },
  ),

  deleteMeeting: method('trainer', [id], async (context, sessionId) => {
    const { db, caller, lock } = context
    await lock(`session ${sessionId}`)
    // A colleague has already deleted the session, and told its participants.
    if (await db.liveSessions.count({ _id: sessionId, team: caller.teamId, removed: true })) return
    const deletion = await changeSession(context, sessionId, (session) => void (session.removed = true))
    reviewCompliance(context, deletion.before.participants)
    await tellChange(context, deletion)
  }),
}
