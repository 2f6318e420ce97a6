import type { LandingInfo } from '@/collections/landing'
import { changeOwnRecord } from '../ownRecord'
import { firstLanding } from './record'

export const mutations = {
  /** Only for the page, and only the photos: texts stay in their fields until the server has taken them. */
  updateLandingPage: changeOwnRecord((trainer, { transformations }: LandingInfo) => {
    trainer.landingInfo = { ...(trainer.landingInfo ?? firstLanding(trainer.personalData.business)), transformations }
  }),
}
