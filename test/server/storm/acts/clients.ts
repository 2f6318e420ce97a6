import { clientsOf, deed, place, type StormArea } from '../act'

const tags = place<{ clientId: string; tag: string }>(
  (read) => read('clients').flatMap(({ _id, tags: given = [] }) => given.map((tag) => ({ clientId: _id, tag }))),
  ({ clientId }, _, reaches) => reaches(clientId),
)

const notes = place<{ clientId: string; notes?: string }>(
  (read) => read('clients').map(({ _id, personalData }) => ({ clientId: _id, notes: personalData?.notes })),
  ({ clientId }, _, reaches) => reaches(clientId),
)

export const area: StormArea = {
  acts: {
    'writes notes on a client': {
      by: ['owner', 'collaborator', 'client'],
      does({ mark, client, read }) {
        const shown = read('clients').find(({ _id }) => _id === client.id)
        if (!shown) return undefined
        const replaces = shown.personalData.notes ?? ''
        const [written, seen] = [{ _id: client.id, notes: mark }, { notes: replaces }]
        return deed('updateClientAccount', [written, null, null, null, seen], { in: notes, replaces })
      },
      refusals: /Se han guardado otros cambios/,
    },
    'archives a client': {
      by: ['owner', 'collaborator'],
      does: ({ client }) => deed('archiveClient', [client.id]),
      refusals: /se renueva por sí solo/,
    },
    'brings a client back': {
      by: ['owner', 'collaborator'],
      does: ({ client }) => deed('reactivateClient', [client.id]),
    },
    'assigns a client to another trainer': {
      by: ['owner'],
      does({ client, people, oneOf }) {
        const trainer = oneOf(people.filter(({ part }) => part === 'collaborator'))!
        return deed('assignClientToCollaborator', [trainer.id, [client.id]])
      },
    },
    'takes a trainer off a client': {
      by: ['owner'],
      does({ client, people, oneOf }) {
        const trainer = oneOf(people.filter(({ part }) => part === 'collaborator'))!
        return deed('deassignPt', [trainer.id, client.id])
      },
    },
    'gives clients a tag': {
      by: ['owner', 'collaborator'],
      does({ me, mark, people }) {
        const all = clientsOf(me, people)
        return deed('addMultiTagsClient', [[mark], all.map(({ id }) => id)], { in: tags, times: all.length })
      },
    },
  },

  screens: ({ part }) => (part === 'client' ? [] : [['allClientsIncludingArchivedOnlyPersonalData', []]]),
}
