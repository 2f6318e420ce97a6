import { daysFromNow } from '@/server/demo/days'
import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'
import { longAgo } from '../team'

const entry = { title: 'Reunión', details: '', date: longAgo, duration: 60, visibilityPublic: false }

const ownEvent = fixture(({ insert, trainer, owner, secret }) =>
  insert('calEventsProf', { ...entry, title: secret, owner: trainer.id, team: owner.id, removed: false }))

const day = '2100-01-01T00:00:00.000Z'

const session = fixture(({ insert, trainer, owner, secret }) =>
  insert('liveSessions', {
    title: secret, date: day, day, participants: [], public: true, limit: 0, tags: 'public',
    owner: trainer.id, team: owner.id, removed: false,
  }))

const booked = fixture(async (own) => {
  const sessionId = await session(own)
  await own.db.liveSessions.update(sessionId, (stored) => void stored.participants.push(own.client.id))
  return sessionId
})

const outline = ({ client }: Own) =>
  ['Pilates', '', day, 60, 'UTC', [client.id] as string[], '', 'online', 'live', false, 0] as const

const edit = { opened: ['gone'], changed: ['title' as const], known: null }

export const methods: MethodSamples = {
  createMeeting: { by: 'trainer', args: (own) => ['public', day, ...outline(own)] },
  editMeeting: [
    { by: 'trainer', args: async (own) => ['public', day, await session(own.team), ...outline(own), edit] },
    {
      by: 'owner',
      args: async (own) =>
        ['public', day, await session(own.team), ...outline(own), { ...edit, owner: own.collaborator.id }],
    },
  ],
  deleteMeeting: { by: 'trainer', args: async ({ team }) => [await session(team)] },
  addNewParticipantLiveSession: { by: 'client', args: async ({ team, client }) => [await session(team), client.id] },
  removeParticipantLiveSession: {
    by: 'client',
    args: async (own) => [await booked(own), own.client.id],
    ignores: 'A client without a place has none to give up',
  },
  createCalEventProf: { by: 'trainer', args: () => [entry, ['2027-01-08T10:00:00.000Z', '2027-01-15T10:00:00.000Z']] },
  editCalEventProf: { by: 'trainer', args: async (own) => [await ownEvent(own), entry] },
  markAgendaSeen: { by: 'trainer' },
  deleteCalEventProf: { by: 'trainer', args: async (own) => [await ownEvent(own)] },
}

const tomorrow = fixture(async (own) => {
  await own.db.liveSessions.update(await session(own), (stored) => void (stored.date = daysFromNow(1)))
  const eventId = await ownEvent(own)
  await own.db.calEventsProf.update(eventId, (stored) => void (stored.date = daysFromNow(1)))
  return eventId
})
const week = () => [daysFromNow(0), daysFromNow(7)] as [string, string]

export const publications: PublicationSamples = {
  nextEventsProf: { by: 'trainer', given: tomorrow },
  allLiveSessionsByMonth: { by: 'trainer', given: tomorrow, args: week },
  allCalEventsProfByMonth: { by: 'trainer', given: tomorrow, args: week },
  singleEventProf: { by: 'trainer', args: async (own) => [await ownEvent(own)] },
  allLiveSessions: { by: 'trainer', given: session, args: () => [true, 10] },
  publicFutureLiveSessionsForClient: { by: 'client', given: ({ team }) => session(team) },
  singleLiveSession: { by: 'member', args: async ({ team }) => [await session(team)] },
}
