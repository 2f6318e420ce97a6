import type { CalEventProf } from '@/collections/calEvents'
import type { Instant } from '@/collections/types'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { ownChanges } from '../platform/versions'

export type AgendaEntry = Pick<CalEventProf, 'title' | 'details' | 'date' | 'duration' | 'visibilityPublic'>

function add({ db, caller, newId, at }: MutationContext, entry: AgendaEntry): Promise<CalEventProf> {
  const authored = { owner: caller.trainerId, team: caller.teamId, createtAt: at, updatedAt: at }
  return db.calEventsProf.insert({ ...entry, ...authored, _id: newId(), removed: false })
}

const gone = () => new Refusal('Este evento ya no existe.', 'recordGone')

async function change(
  { db, caller, at }: MutationContext, id: string, fields: Partial<CalEventProf>, known?: Partial<AgendaEntry> | null,
): Promise<string> {
  const changed = await db.calEventsProf.update(id, (event) => {
    const isOpen = event.team === caller.teamId && event.visibilityPublic
    if (!isOpen && event.owner !== caller.trainerId) throw new Refusal('Este evento no es tuyo.')
    if (event.removed && !fields.removed) throw gone()
    Object.assign(event, ownChanges(event, fields, known), { updatedAt: at })
  })
  if (!changed) throw gone()
  return changed._id
}

/** Mutations of the trainers' own agenda. A public event belongs to the whole team, a private one to its author. */
export const mutations = {
  /** Creates an event, and a copy of it on each further date. Returns the id of the first. */
  async createCalEventProf(context: MutationContext, entry: AgendaEntry, furtherDates?: Instant[]): Promise<string> {
    const first = await add(context, entry)
    for (const date of furtherDates ?? []) await add(context, { ...entry, date })
    return first._id
  },
  /** Changes only the given fields. */
  editCalEventProf: (
    context: MutationContext, id: string, changes: Partial<AgendaEntry>, known?: Partial<AgendaEntry> | null,
  ) => change(context, id, changes, known),
  async deleteCalEventProf(context: MutationContext, id: string): Promise<void> {
    await change(context, id, { removed: true })
  },
}
