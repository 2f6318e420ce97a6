import { idOf, type Ways } from '../walk/ways'

export default {
  editProfileProfessionalOld: { onlyAtDesks: /^simulador de app$/ },
  // A browser on a computer has no app store to go to.
  AppRedirect: { leadsTo: 'loginClientsKorvana' },
  invitationCollaborators: {
    async params(line) {
      await line.subscribe('allGuests', 'collaborator')
      return { id: idOf(line.cache.collection('guests').findOne(({ enrolledAt }) => !enrolledAt)) }
    },
  },
  // The next two are opened directly, since no other screen leads there.
  notFound: { params: { address: 'no/existe' }, state: {} },
  resetPwd: { params: { token: 'any' }, query: { email: 'marta@cliente.example' }, state: {} },
  confirmEmail: { params: { proof: 'any' }, query: { email: 'marta@cliente.example' } },
} satisfies Ways
