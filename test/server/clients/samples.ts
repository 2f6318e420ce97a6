import { now } from '@/collections/types'
import { signedUp } from '../account/samples'
import { invitation, picture } from '../files/samples'
import { addon } from '../payments/samples'
import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'
import { longAgo } from '../team'

const form = { name: 'Bono', sessions: '10', expirationDate: '' }

const voucher = fixture(async ({ db, client, newId, secret }) => {
  const made = { ...form, id: newId(), name: secret, consumedSessions: 0, visibleToClients: true }
  await db.clients.update(client.id, ({ subscriptionData }) => {
    subscriptionData.sessionVouchers = [{ ...made, createdAt: longAgo, updatedAt: longAgo }]
  })
  return made.id
})

const offered = fixture(async (own) => {
  const product = await addon(own)
  await own.db.clients.update(own.client.id, ({ subscriptionData }) => {
    subscriptionData.privateAddonsOffered = [{ addon: product, offerDate: longAgo }]
  })
  return product
})

/** Redeems the first session of the voucher, and returns the id of that session. */
async function redeemed(own: Own): Promise<string> {
  const [voucherId, id] = [await voucher(own), own.newId()]
  await own.db.clients.update(own.client.id, ({ subscriptionData: { sessionVouchers = [] } }) => {
    const session = { id, sessionNumber: 1, sessionDate: longAgo, comment: '', professionalId: own.me.id, profName: '' }
    const found = sessionVouchers.find((each) => each.id === voucherId)
    Object.assign(found ?? {}, { consumedSessions: 1, redeemDates: [session] })
  })
  return id
}

const archived = ({ db, client }: Own) =>
  db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.archived = true))

const answers = {
  name: 'Ana', surname: 'Gil', birthdate: '1990-01-01', weight: '60', height: '170',
  parq1: 'no', parq2: 'no', parq3: 'no', parq4: 'no', parq5: 'no', parq6: 'no', parq7: 'no',
} as const

const sheet = { name: 'Ana', surname: 'Gil', notes: '', phone: '', height: '170' }
const activity = { title: 'Paseo', date: longAgo }
const onClient = { by: 'trainer', args: ({ client }: Own): [string] => [client.id] } as const
const signUp = { by: 'visitor', open: 'Anybody may sign up with a trainer' } as const
const amongHis = 'It looks among those of the client'

export const methods: MethodSamples = {
  checkEmailNotExist: { ...signUp, args: ({ client }) => [client.email] },
  checkVacancies: { ...signUp, args: ({ owner }) => [owner.id] },
  saveLead: { ...signUp, args: ({ owner }) => ['ana@example.com', 'Ana', 'Gil', owner.id], writes: ['leads'] },
  signTags: { by: 'trainer', args: () => [['Grupo']] },
  createClient: {
    ...signUp,
    before: signedUp,
    args: async (own) => [{ ...answers, invitation: await invitation(own) }, own.owner.id, [], '', own.collaborator.id],
    writes: ['clients'],
  },

  updateClientAccount: {
    by: 'member',
    args: async (own) => [
      { ...sheet, _id: own.client.id },
      await picture(own, 'profilePhoto', { clientId: own.client.id }),
    ],
  },
  addMultiTagsClient: { by: 'trainer', args: ({ client }) => [['Fuerza'], [client.id]] },
  updateClientTagsOfProfessional: { by: 'trainer', args: ({ owner }) => [owner.id] },

  assignClientToCollaborator: { by: 'owner', args: ({ collaborator, client }) => [collaborator.id, [client.id]] },
  deassignPt: { by: 'owner', args: ({ collaborator, client }) => [collaborator.id, client.id], ignores: amongHis },
  desassign: { ...onClient, by: 'owner' },
  archiveClient: onClient,
  reactivateClient: { ...onClient, given: archived },
  deleteClient: { ...onClient, given: archived },

  offerPrivateAddonToClient: { by: 'trainer', args: async ({ client, team }) => [client.id, await addon(team)] },
  removeOfferedAddon: { by: 'trainer', args: async (own) => [own.client.id, await offered(own)] },
  clearUnreadPurchases: onClient,
  addSessionVoucherToClient: { by: 'trainer', args: ({ client }) => [client.id, form] },
  updateVoucher: { by: 'trainer', args: async (own) => [own.client.id, await voucher(own), form] },
  sumOrSubtractSessionVoucherToClient: { by: 'trainer', args: async (own) => [own.client.id, await voucher(own), 1] },
  removeSessionVoucherToClient: {
    by: 'trainer', args: async (own) => [own.client.id, await voucher(own)], ignores: 'Searches only this client\'s',
  },
  redeemSessionVoucherToClient: [
    {
      by: 'trainer',
      args: async (own) =>
        [own.client.id, await voucher(own), { sessionDate: longAgo, comment: '', professionalId: own.me.id }, true],
    },
    {
      by: 'trainer',
      args: async (own) => [own.client.id, await voucher(own), 1, false, await redeemed(own)],
    },
  ],

  getClientsWithoutPlanification: { by: 'trainer' },
  updateLastCalEventCompleted: { ...onClient, by: 'client' },
  registerActivityTaskForClient: {
    by: 'client',
    given: ({ insert, client }) => insert('calEvents', { ...activity, type: 'registerActivity', clientId: client.id }),
    args: ({ client }) => [client.id, activity],
  },
}

const ownRecord = { by: 'client', args: ({ me }: Own): [string] => [me.accountId] } as const

export const publications: PublicationSamples = {
  allClientsIncludingArchivedOnlyPersonalData: { by: 'trainer' },
  allClients: { by: 'trainer' },
  allGuests: {
    by: 'trainer',
    given: ({ insert, me, secret }) => insert('guests', { type: 'client', professionalId: me.id, name: secret }),
    args: () => ['client'],
  },
  clientProfileByUserIdBasic: ownRecord,
  clientProfile: ownRecord,
  clientByUserId: ownRecord,
  clientProfileByUserIdEvolution: ownRecord,
  clientProfileByUserIdNutri: ownRecord,
  clientProfileByID: onClient,
  allRecentTasks: {
    by: 'trainer',
    given: ({ insert, client, owner, secret }) =>
      insert('recentTasks', { clientId: client.id, professionalId: owner.id, text: secret, date: now() }),
  },
}
