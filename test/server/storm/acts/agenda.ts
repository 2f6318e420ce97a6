import { deed, place, type StormArea } from '../act'

const meetings = place(
  (read) => read('calEventsProf').filter(({ removed }) => !removed),
  ({ owner }, { id }) => owner === id,
)

const days = ['05', '12', '19', '26'].map((day) => `2027-03-${day}T09:00:00.000Z`)

export const area: StormArea = {
  acts: {
    'puts four meetings into the agenda': {
      by: ['owner', 'collaborator'],
      does({ mark }) {
        const meeting = { title: mark, details: '', date: days[0]!, duration: 60, visibilityPublic: false }
        return deed('createCalEventProf', [meeting, days.slice(1)], { in: meetings, times: days.length })
      },
    },
    'takes a meeting out': {
      by: ['owner', 'collaborator'],
      does({ read, oneOf }) {
        const removes = oneOf(read('calEventsProf'))
        return removes && deed('deleteCalEventProf', [removes._id], { removes })
      },
      refusals: /ya no existe/,
    },
  },

  screens: ({ part }) =>
    (part === 'client' ? [] : [['allCalEventsProfByMonth', ['2027-03-01T00:00:00.000Z', '2027-04-01T00:00:00.000Z']]]),
}
