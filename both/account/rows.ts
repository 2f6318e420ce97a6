import type { Professional } from '@/collections/professionals'

/**
 * A trainer as a page has him: his own record whole (`ownTrainer`), of others what the page's audience receives
 * (`server/account/fields.ts`).
 */
export interface TrainerRow extends Partial<Omit<Professional, '_id' | 'personalData' | 'subscriptionData'>> {
  _id: string
  personalData: Partial<Professional['personalData']>
  subscriptionData?: Partial<Professional['subscriptionData']>
}

export const isWhole = (trainer: TrainerRow): trainer is Professional => 'userId' in trainer
