import type { CalEventProf } from '@/collections/calEvents'
import { now } from '@/collections/types'
import type { Body } from '../body'
import { Refusal } from '../caller'

export type AgendaEntry = Pick<CalEventProf, 'title' | 'details' | 'date' | 'duration' | 'visibilityPublic'>

async function change({ db, caller }: Body, id: string, fields: Partial<CalEventProf>): Promise<string> {
  const changed = await db.calEventsProf.update(id, (event) => {
    if (event.team !== caller.teamId) throw new Refusal('Este evento no es de tu equipo.')
    Object.assign(event, fields, { updatedAt: now() })
  })
  if (!changed) throw new Refusal('Este evento ya no existe.')
  return changed._id
}

/** The trainers' own agenda, which the whole team keeps. */
export const bodies = {
  async createCalEventProf({ db, caller, newId }: Body, entry: AgendaEntry): Promise<string> {
    const event = await db.calEventsProf.insert({
      ...entry,
      _id: newId(),
      owner: caller.trainerId,
      team: caller.teamId,
      removed: false,
      createtAt: now(),
      updatedAt: now(),
    })
    return event._id
  },
  editCalEventProf: (body: Body, id: string, entry: AgendaEntry) => change(body, id, entry),
  async deleteCalEventProf(body: Body, id: string): Promise<void> {
    await change(body, id, { removed: true })
  },
}
