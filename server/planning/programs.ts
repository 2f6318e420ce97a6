import { z } from 'zod'
import { usable } from '@/both/library'
import { Refusal } from '@/both/platform/caller'
import { clientOf } from '@/both/rights'
import type { CalEvent } from '@/collections/calEvents'
import { now } from '@/collections/types'
import { invite } from '@/server/agenda/shared/news'
import { addSessions, type SessionForm } from '@/server/agenda/shared/sessions'
import { momentIn, timeZone } from '@/server/agenda/shared/zones'
import { id } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { markNewTasks } from './shared/planned'

/** Tasks in one program: several a day for two years. All are stored at once, and everybody else waits meanwhile. */
const mostTasks = 4000

export const assignmentMethods = {
  /** Copies a program into the client's calendar, from "YYYY-MM-DD" on. Returns the number of its tasks. */
  assignProgram: method(
    'trainer',
    [id, id, z.iso.date(), timeZone],
    async (context, programId, clientId, first, zone) => {
      const { db, caller } = context
      await clientOf(db, caller, clientId)
      const stored = await db.programs.findOne({ ...usable(caller), _id: programId })
      if (!stored) throw new Refusal('Este programa ya no está en tu librería.')

      const tasks = stored.program.weeks.flatMap(({ weekDays }) => weekDays).flatMap(({ dayNumber, dayTasks }) => {
        const at = (time?: string) => momentIn(zone, first, dayNumber - 1, time)
        const day = dayTasks.length ? at() : ''
        return dayTasks.map((task) => ({ task, day, at }))
      })
      if (!tasks.length) throw new Refusal('Este programa todavía no tiene tareas.')
      if (tasks.length > mostTasks) throw new Refusal('Este programa tiene demasiadas tareas. Divídelo en varios.')
      // This also refuses years with five digits, which are written with a plus and sort before all others.
      if (tasks.some(({ day }) => day < '1900')) throw new Refusal('Elige otra fecha de inicio.')
      const common = {
        clientId, professionalId: caller.accountId, programOrigin: programId,
        completed: false, removed: false, createdAt: now(),
      }
      // Sorted, because calendars list events that were planned at once by their ids. Each day keeps the program's
      // order.
      const ids = tasks.map(() => context.newId()).sort()
      const events: CalEvent[] = []
      const meetings: SessionForm[] = []
      for (const [place, { task, day, at }] of tasks.entries()) {
        if (task.type !== 'liveSession') {
          const { id: _inProgram, ...content } = task
          events.push({ ...content, ...common, _id: ids[place]!, date: day })
          continue
        }
        const { title, details, duration, sessionType, source, joinURL, date: time } = task.session
        meetings.push({
          title, details, duration, sessionType, source, joinURL, day, date: at(time), timeZone: zone,
          participants: [clientId], public: false, tags: 'public', limit: 0,
        })
      }
      await db.calEvents.insertMissing(events)
      const sessions = await addSessions(context, meetings)
      await markNewTasks(context, [clientId])
      invite(context, [clientId], sessions)
      return tasks.length
    },
  ),
}
