import { fixture, type MethodSamples } from '../rights/sample'
import { longAgo } from '../team'

const entry = { title: 'Reunión', details: '', date: longAgo, duration: 60, visibilityPublic: false }

const ownEvent = fixture(({ insert, trainer, owner, secret }) =>
  insert('calEventsProf', { ...entry, title: secret, owner: trainer.id, team: owner.id, removed: false }))

export const methods: MethodSamples = {
  createCalEventProf: { by: 'trainer', args: () => [entry] },
  editCalEventProf: { by: 'trainer', args: async ({ team }) => [await ownEvent(team), entry] },
  deleteCalEventProf: { by: 'trainer', args: async ({ team }) => [await ownEvent(team)] },
}
