import { z } from 'zod'
import { type AgendaEntry, mutations } from '@/both/agenda/mutations'
import { mostWeeks } from '@/both/planning/repetition'
import { allDay } from '@/collections/calEvents'
import { count, flag, id, instant, lastSeen, optional, shapeOf, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { trainerMutation } from '@/server/platform/mutations'

/** Events that trainers write into their own agenda. */

const agendaEntry = shapeOf<AgendaEntry>()({
  title: text(500),
  details: text(),
  date: instant,
  duration: z.union([z.literal(allDay), count]),
  visibilityPublic: flag,
})

const furtherDates = optional(z.array(instant).max(mostWeeks * 7))

export const ownEventMethods = {
  createCalEventProf: trainerMutation([agendaEntry, furtherDates], mutations.createCalEventProf),
  editCalEventProf: trainerMutation(
    [id, agendaEntry.partial(), lastSeen(agendaEntry.partial())], mutations.editCalEventProf,
  ),
  deleteCalEventProf: trainerMutation([id], mutations.deleteCalEventProf),

  /** Clears the mark of new tasks, once the trainer has seen them. */
  markAgendaSeen: method('trainer', [], async ({ db, caller }) => {
    await db.professionals.update(caller.trainerId, ({ notifications }) => {
      if (notifications) notifications.task = false
    })
  }, { anew: true }),
}
