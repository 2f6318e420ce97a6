import { proofOf } from '@/server/account/shared/confirmation'
import { hashToken } from '@/server/platform/tokens'
import { invitation, logo, picture } from '../files/samples'
import { ownToken } from '../rights/people'
import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'
import { memberPassword, type TestPage, unique } from '../support'
import { longAgo } from '../team'
import { marketingStandIn } from './marketing'

let marketing: Awaited<ReturnType<typeof marketingStandIn>>

export async function environment() {
  marketing = await marketingStandIn()
  return marketing.environment
}

/** A collaborator without clients. */
const idleMember = fixture(({ insert, newId, owner, secret }) => insert('professionals', {
  userId: newId(), personalData: { email: secret }, createdAt: longAgo,
  subscriptionData: { teamProfessional: owner.id, compliance: { day: 100, week: 100, month: 100 } },
}))

/** Signs up an account that has no role yet, with the address that the team has invited. */
export const signedUp = (page: TestPage, { tag }: Own) => page.call('userSignup', `ana.${tag}@example.com`, 'secreta')

const metric = fixture(async ({ db, trainer, newId, secret }) => {
  const made = { id: newId(), name: secret, unit: 'kg', date: longAgo }
  await db.professionals.update(trainer.id, (stored) => void (stored.customMetrics = [made]))
  return made.id
})

/** Requests a new password for this person. The returned token is valid only for the caller's own account. */
async function resetLink({ db, me }: Own): Promise<string> {
  await db.accounts.update(me.accountId, (account) => {
    account.reset = { hash: account.logins[0]!.hash, expiresAt: '2999-01-01T00:00:00.000Z' }
  })
  return `${me.accountId}.${ownToken}`
}

/** An address with which somebody has signed up, and which is not confirmed yet. */
const unconfirmed = fixture(async ({ insert, tag }) => {
  const email = `nueva.${tag}@example.com`
  const account = { email, emailKey: email, isUnconfirmed: true as const, password: '', roles: [], logins: [] }
  await insert('accounts', { ...account, createdAt: longAgo })
  return email
})

async function confirmation(own: Own): Promise<[string, string]> {
  const email = await unconfirmed(own)
  return [email, proofOf(own.services, email)]
}

const profile = { name: 'Laura', surname: 'Gil', phone: '600', birthdate: '1990-01-01' }

export const methods: MethodSamples = {
  userSignup: {
    by: 'visitor',
    args: ({ tag }) => [`${tag}@example.com`, 'secreta'],
    open: 'Addresses are not confirmed',
    writes: ['accounts'],
  },
  login: { by: 'visitor', args: ({ me }) => [me.email, memberPassword] },
  resume: { by: 'visitor', args: ({ me }) => [me.accountId, ownToken], ignores: 'The answer is no' },
  logout: [{ by: 'visitor' }, { by: 'member' }],
  endLogin: {
    by: 'visitor', args: ({ me }) => [me.accountId, hashToken(ownToken)],
    ignores: 'Without the hash of a login, nothing ends',
  },
  changePassword: { by: 'member', args: () => [memberPassword, 'secreta'] },
  removeEmail: { by: 'member', args: ({ me }) => [me.email] },
  addEmailClient: { by: 'client', args: ({ me }) => [me.email, memberPassword] },
  addEmail: { by: 'trainer', args: ({ me }) => [me.email, memberPassword] },
  correctClientEmail: {
    by: 'owner',
    args: async ({ db, client }) => {
      const { userId = '' } = await db.clients.get(client.id) ?? {}
      await db.accounts.update(userId, (account) => void (account.isUnconfirmed = true))
      return [client.id, `${unique('correcta')}@example.com`]
    },
    ignores: 'A free address belongs to nobody',
  },
  sendConfirmation: { by: 'visitor', args: async (own) => [await unconfirmed(own)], open: 'He gets the mail' },
  confirmEmail: { by: 'visitor', args: confirmation, open: 'The token was mailed to him', writes: ['accounts'] },
  disownEmail: { by: 'visitor', args: confirmation, open: 'The token was mailed to him', writes: ['accounts'] },
  sendResetPwdEmail: { by: 'visitor', args: ({ me }) => [me.email], open: 'He gets the mail', writes: ['accounts'] },
  resetPassword: { by: 'visitor', args: async (own) => [await resetLink(own), 'secreta'] },
  addPlayerId: [{ by: 'visitor', args: () => [{}] }, { by: 'member', args: () => [{ playerId: 'teléfono' }] }],
  registerActivityInApp: { by: 'member', args: ({ me }) => [me.accountId, 'Chromium', '1.0.0', 'Europe/Madrid'] },
  checkVersion: { by: 'visitor' },

  // The caller's tag is free as a subdomain, while the tag of another team is taken.
  checkSubdomain: { by: 'visitor', args: ({ tag }) => [tag] },
  createProfessional: { by: 'visitor', before: signedUp, args: () => ['Estudio Nuevo'] },
  createCollaborator: {
    by: 'visitor', before: signedUp, args: async (own) => [await invitation(own)], open: 'The link is a secret',
    writes: ['guests', 'professionals'],
  },
  addGuest: { by: 'trainer', args: () => [{ type: 'client', email: 'ana@example.com', name: 'Ana', surname: 'Gil' }] },
  findTeamProf: { by: 'trainer', args: ({ owner }) => [owner.id] },
  allCollaborators: { by: 'owner', args: ({ me }) => [me.accountId] },

  deleteCollaborator: { by: 'owner', args: async (own) => [await idleMember(own)] },

  updateLogoOrImage: {
    by: 'trainer',
    args: async (own) =>
      [own.me.id, await picture(own, 'profilePhoto', { professionalId: own.me.id }), await logo(own)],
  },
  updateProfessionalProfile: {
    by: 'trainer',
    args: async (own) => [
      { ...profile, professionalId: own.me.id },
      await picture(own, 'profilePhoto', { professionalId: own.me.id }),
      await logo(own),
    ],
  },
  updateTheme: { by: 'trainer', args: ({ me }) => [{ professionalId: me.id, colorText: '#ffffff' }] },
  newCustomMetricForProfessional: { by: 'trainer', args: () => [{ id: 'm', name: 'Grasa', unit: '%', date: longAgo }] },
  deleteCustomMetricForProfessional: {
    by: 'trainer', args: async (own) => [await metric(own)], ignores: 'Searches only his own',
  },
  updateCustomMetricForAllClients: { by: 'owner' },
  changeAppMenu: { by: 'owner', args: ({ me }) => [me.accountId, 'sessions'] },
  bookingPreferences: { by: 'trainer', args: () => ['week'] },
  chatPreferences: { by: 'trainer', args: () => ['no'] },
  chatWelcomeMsg: { by: 'trainer', args: () => ['Hola'] },
  printConfig: { by: 'trainer', args: () => [true, true] },
  notifyConfig: { by: 'trainer', args: () => [true] },
  insertPixelAds: { by: 'trainer', args: () => ['123'] },
  deletePixelAds: { by: 'trainer' },
  insertPixelFb: { by: 'trainer', args: () => ['123'] },
  deletePixelFb: { by: 'trainer' },
  insertActiveCampaign: { by: 'owner', args: () => [marketing.address, 'clave'] },
  intergationActiveCampaign: {
    by: 'owner',
    before: (page) => page.call('insertActiveCampaign', marketing.address, 'clave').catch(() => {}),
    args: ({ owner }) => [owner.id],
  },
  deleteActiveCampaign: { by: 'trainer' },
}

const brand = {
  by: 'visitor',
  given: ({ team }: Own) => logo(team),
  args: ({ subdomain }: Own): [string] => [subdomain],
  open: 'Everybody may see a brand',
} as const

export const publications: PublicationSamples = {
  account: { by: 'member' },
  guestExposed: { by: 'visitor', args: async (own) => [await invitation(own)], open: 'The link is a secret' },
  profesionalExposedForGuest: { ...brand, args: async (own) => [await invitation(own)] },
  professionalProfile: { by: 'trainer', args: ({ me }) => [me.accountId] },
  singleProfessionalForClient: { by: 'client' },
  singleProfessionalForCollaborator: { by: 'trainer' },
  singleCollaboratorForClient: { by: 'client' },
  exposedProfessionalBySubdomain: brand,
  profesionalExposedLanding: brand,
  profLogoBySubdomain: brand,
}
