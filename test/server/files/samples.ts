import type { ImageMeta } from '@/collections/files'
import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'
import { longAgo } from '../team'

const file = { name: 'archivo', type: 'image/png', size: 10 }

/** Stores a picture of this type for the team, and with `whose` for one of its people. */
export const picture = (own: Own, type: ImageMeta['type'], whose: Partial<ImageMeta> = {}) =>
  own.insert('Images', { ...file, meta: { type, team: own.owner.id, createdAt: longAgo, ...whose } })

export const exercisePhoto = fixture((own) => picture(own, 'exercisePhoto', { professionalId: own.owner.id }))

export const logo = fixture(async (own) => {
  const logoId = await picture(own, 'logo', { professionalId: own.trainer.id })
  await own.db.professionals.update(own.trainer.id, ({ personalData }) => void (personalData.images = { logoId }))
  return logoId
})

/** An invitation to the team, whose link shows the name and the address of the invited person. */
export const invitation = fixture(({ insert, owner, tag }) =>
  insert('guests', {
    type: 'collaborator', name: 'ANA', surname: 'GIL', email: `ana.${tag}@example.com`, professionalId: owner.id,
  }))

export const environment = () => ({ LOGO_DEFAULT_ID: 'defaultLogo' })

export const methods: MethodSamples = {
  fileKey: { by: 'member' },
  documentPass: {
    by: 'member',
    args: async ({ insert, owner }) => {
      const meta = { team: owner.id, createdAt: longAgo, visibleAllClients: true, name: 'Guía', description: '' }
      return [await insert('Documents', { ...file, meta })]
    },
    ignores: 'The right is checked when the link is opened',
  },
  uploadImage: [
    { by: 'member', args: ({ client, owner }) => [file, { type: 'bodyPhoto', clientId: client.id, team: owner.id }] },
    { by: 'trainer', args: ({ trainer }) => [file, { type: 'logo', professionalId: trainer.id }] },
  ],
  uploadGuestPhoto: { by: 'visitor', args: async (own) => [file, await invitation(own)], open: 'The link is a secret' },
  uploadDocument: { by: 'trainer', args: () => [file, { visibleAllClients: true, name: 'Guía', description: '' }] },
  uploadVoiceNote: [
    { by: 'trainer', args: ({ me, client }) => [file, { from: me.id, to: client.id, duration: '00:05' }] },
    { by: 'client', args: ({ me, trainer }) => [file, { from: me.id, to: trainer.id, duration: '00:05' }] },
  ],
}

export const publications: PublicationSamples = {
  defaultLogo: {
    by: 'visitor',
    given: async ({ db, insert }) => (await db.Images.get('defaultLogo')) ?? insert('Images', { _id: 'defaultLogo' }),
  },
  allProfileImages: [
    { by: 'trainer', given: ({ team }) => picture(team, 'profilePhoto', { clientId: team.client.id }) },
    { by: 'client', given: (own) => picture(own, 'profilePhoto', { clientId: own.client.id }) },
  ],
  profLogo: [
    { by: 'member', given: ({ team }) => logo(team) },
    // A visitor gets the logo of the brand that the page was built for.
    {
      by: 'visitor',
      async given({ db, insert, team }) {
        await logo(team)
        if (await db.professionals.get('brand')) return
        await insert('Images', { _id: 'brandLogo' })
        const personalData = { email: '', subdomain: 'app', images: { logoId: 'brandLogo' } }
        await insert('professionals', { _id: 'brand', personalData })
      },
    },
  ],
}
