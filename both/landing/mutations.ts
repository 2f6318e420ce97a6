import type { LandingInfo } from '@/collections/landing'
import { changeOwnRecord } from '../ownRecord'
import { firstLanding } from './record'

export const mutations = {
  /**
   * Runs only on the page, since the server has its own method. Changes only the photos: texts stay in their fields
   * until the server has saved them.
   */
  updateLandingPage: changeOwnRecord((trainer, { transformations }: LandingInfo) => {
    trainer.landingInfo = { ...(trainer.landingInfo ?? firstLanding(trainer.personalData.business)), transformations }
  }),
}
