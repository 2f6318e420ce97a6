import { firstLanding } from '@/both/landing/record'
import { picture } from '../files/samples'
import { fixture, type MethodSamples, type PublicationSamples } from '../rights/sample'

const photo = fixture((own) => picture(own, 'landingPhoto', { professionalId: own.trainer.id }))
const pageWith = (transformation1: string) => ({ ...firstLanding(), transformations: { transformation1 } })

export const methods: MethodSamples = {
  updateLandingPage: { by: 'owner', args: async (own) => [pageWith(await photo(own)), own.me.id] },
}

export const publications: PublicationSamples = {
  transformationImg: {
    by: 'visitor',
    async given({ db, team, owner }) {
      const landingInfo = pageWith(await photo(team))
      await db.professionals.update(owner.id, (trainer) => void (trainer.landingInfo = landingInfo))
    },
    args: ({ subdomain }) => [subdomain],
    open: 'Everybody may see a landing page',
  },
}
