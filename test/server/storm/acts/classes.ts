import { isDeepStrictEqual } from 'node:util'
import { midnightBefore, ownTimeZone } from '@/both/agenda/times'
import type { LiveSession } from '@/collections/sessions'
import { daysFromNow } from '@/server/demo/days'
import { type Args, deed, place, type StormArea } from '../act'
import type { Entry } from '../diary'

/** Classes with one or two places, for which all clients compete. */

interface Class extends LiveSession {
  /** The ids of archived clients, who see no classes. */
  archived: string[]
}

const classes = place<Class>(
  (read) => {
    const archived = read('clients').filter(({ subscriptionData }) => subscriptionData.archived).map(({ _id }) => _id)
    return read('liveSessions').filter(({ removed }) => !removed).map((session) => ({ ...session, archived }))
  },
  ({ owner, archived }, { part, id }) =>
    (part === 'client' ? !archived.includes(id) : part === 'owner' || owner === id),
)

/** Returns the number of places for the two clients: mostly one. */
const someLimit = (luck: () => number) => (luck() < 0.3 ? 2 : 1)
const trainers = ['owner', 'collaborator'] as const
const on = (days: number) => {
  const date = daysFromNow(days)
  return { day: midnightBefore(date), date }
}

/** Saves the class like an editor in which only these fields were changed. */
function edited(session: LiveSession, changes: Partial<LiveSession>) {
  const changed = Object.keys(changes) as (keyof typeof changes)[]
  const {
    tags, day, _id, title, details, date, duration, timeZone, participants, joinURL, sessionType, source, limit,
  } = { ...session, ...changes }
  return deed('editMeeting', [
    tags, day, _id, title, details, date, duration, timeZone, participants, joinURL, sessionType, source,
    session.public, limit, { opened: participants, changed, known: null },
  ] as Args<'editMeeting'>)
}

const gone = /ya no existe/

export const area: StormArea = {
  acts: {
    'plans two classes': {
      by: trainers,
      does({ mark, read, luck }) {
        if (read('liveSessions').length > 4) return undefined
        const [first, second] = [on(20), on(27)]
        return deed('createMeeting', [
          'public', first.day, mark, '', first.date, 60, ownTimeZone(), [], '', 'face2face', 'live', true,
          someLimit(luck), [second],
        ], { in: classes, times: 2 })
      },
    },
    'changes the places of a class': {
      by: trainers,
      does({ read, oneOf, luck }) {
        const session = oneOf(read('liveSessions'))
        return session && edited(session, { limit: someLimit(luck) })
      },
      refusals: gone,
    },
    'moves a class': {
      by: trainers,
      does({ read, oneOf, luck }) {
        const session = oneOf(read('liveSessions'))
        return session && edited(session, { ...on(20 + Math.floor(10 * luck())), timeZone: ownTimeZone() })
      },
      refusals: gone,
    },
    'cancels a class': {
      by: trainers,
      does({ read, oneOf }) {
        const removes = oneOf(read('liveSessions'))
        return removes && deed('deleteMeeting', [removes._id], { removes })
      },
      refusals: gone,
    },
    'takes a place in a class': {
      by: ['client'],
      does({ me, read, oneOf }) {
        const session = oneOf(read('liveSessions').filter(({ participants }) => !participants.includes(me.id)))
        if (!session) return undefined
        const { _id, date } = session
        return deed('addNewParticipantLiveSession', [_id, me.id, midnightBefore(date), date])
      },
      refusals: /no tiene plazas libres|ha cambiado de hora|ya no existe|suscripción ha caducado/,
    },
    'gives up a place in a class': {
      by: ['client'],
      does({ me, read, oneOf }) {
        const session = oneOf(read('liveSessions').filter(({ participants }) => participants.includes(me.id)))
        return session && deed('removeParticipantLiveSession', [session._id, me.id])
      },
      refusals: gone,
    },
  },

  async begin(db, people) {
    const { id } = people.find(({ part }) => part === 'owner')!
    const outline = { title: 'Pilates', details: '', duration: 60, sessionType: 'face2face', joinURL: '' } as const
    const open = { public: true, tags: 'public', removed: false } as const
    const own = { owner: id, team: id, timeZone: ownTimeZone(), createdAt: daysFromNow(0) }
    for (const days of [20, 21]) {
      await db.liveSessions.insert({ ...outline, ...open, ...own, ...on(days), limit: 1, participants: [] })
    }
  },

  screens: ({ part }) =>
    [part === 'client' ? ['publicFutureLiveSessionsForClient', []] : ['allLiveSessions', [true, 100]]],

  end({ liveSessions, calEvents, clients }, _, __, entries) {
    const faults: string[] = []
    for (const session of liveSessions) {
      const { participants, ...copy } = session
      const tell = (fault: string) => void faults.push(`${fault}: ${JSON.stringify(session)}`)
      const mostEver = Math.max(Number(session.limit), ...limitsOf(entries, session))
      if (participants.length > mostEver) tell(`More people than ${mostEver}`)

      const copies = calEvents.flatMap((event) =>
        (event.type === 'liveSession' && event.payload._id === session._id && !event.removed ? event : []))
      const holders = copies.map(({ clientId }) => clientId).toSorted()
      if (!isDeepStrictEqual(holders, session.removed ? [] : participants.toSorted())) {
        tell(`It stands in the calendars of ${holders.join(' and ') || 'nobody'}`)
      }
      for (const { date, payload } of copies) {
        if (date !== session.day || !isDeepStrictEqual(payload, copy)) tell(`${date} ${JSON.stringify(payload)} for`)
      }

      for (const { _id, personalData: { name } } of session.removed ? [] : clients) {
        const answer = lastAnswer(entries, session._id, _id)
        if (answer !== undefined && answer !== participants.includes(_id)) tell(`${name} was told ${answer}`)
      }
    }
    if (faults.length) throw new Error(faults.join('\n'))
  },
}

/** Returns all limits that the class has had, since participants keep their places when a trainer lowers the limit. */
const limitsOf = (entries: readonly Entry[], { _id, title }: LiveSession): number[] =>
  entries.flatMap(({ deed: { name, args } }) => {
    if (name === 'createMeeting' && args[2] === title) return Number(args[12])
    return name === 'editMeeting' && args[2] === _id ? Number(args[13]) : []
  })

/** Returns whether the client was told that he has a place, or nothing if that depends on which call was faster. */
function lastAnswer(entries: readonly Entry[], sessionId: string, clientId: string): boolean | undefined {
  const named = entries.filter(({ outcome, deed: { name, args } }) => outcome === 'confirmed' && (
    /ParticipantLiveSession/.test(name) ? args[0] === sessionId && args[1] === clientId
      : /^(archive|reactivate)Client$/.test(name) && args[0] === clientId))
  const isBooking = ({ deed }: Entry) => deed.name === 'addNewParticipantLiveSession'
  if (!named.some(isBooking)) return false
  const latest = named.filter(({ answeredAt }) => !named.some(({ at }) => at > answeredAt!))
  const answers = new Set(latest.map((entry) => (entry.deed.name.endsWith('Client') ? undefined : isBooking(entry))))
  return answers.size === 1 ? [...answers][0] : undefined
}
