import { clientsOf, deed, place, type StormArea } from '../act'

const messages = place(
  (read) => read('messages').filter(({ removed }) => !removed),
  ({ from, to }, { id }) => [from._id, to._id].includes(id),
)

export const area: StormArea = {
  acts: {
    'writes to a client': {
      by: ['owner', 'collaborator'],
      does: ({ mark, client }) => deed('addMessage', [mark, client.id, 'clients'], { in: messages }),
    },
    'writes to a trainer': {
      by: ['client'],
      does: ({ mark, trainer }) => deed('addMessage', [mark, trainer.id], { in: messages }),
    },
    'writes to all clients at once': {
      by: ['owner', 'collaborator'],
      does({ mark, me, people }) {
        const all = clientsOf(me, people).map(({ id }) => ({ _id: id }))
        return deed('addMessageToMultipleClients', [mark, 'clients', all], { in: messages, times: all.length })
      },
      // Refused if one of them is archived.
      refusals: /No puedes escribir a alguno/,
    },
    'reads what a client has written': {
      by: ['owner', 'collaborator'],
      does: ({ me, client }) => deed('readMessage', [client.id, me.id]),
    },
  },

  screens(me, people) {
    const partners = people.filter(({ part }) => (part === 'client') !== (me.part === 'client'))
    return [
      ['allConversationsClients', me.part === 'client' ? [] : ['all']],
      ...partners.map(({ id }) => ['allMessagesOfId', [id, 1000]] as ['allMessagesOfId', [string, number]]),
    ]
  },

  /** Checks that the messages from one device are in their order. */
  end({ messages: all }) {
    const pressed = new Map<string, string>()
    for (const { from, to, content } of all.toSorted((one, other) => (one.createdAt < other.createdAt ? -1 : 1))) {
      const device = `${content.split('_')[0]} ${from._id} ${to._id}`
      const before = pressed.get(device) ?? ''
      if (content < before) throw new Error(`${content} stands behind ${before}`)
      pressed.set(device, content)
    }
  },
}
