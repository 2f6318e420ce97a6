import type { Professional } from '@/collections/professionals'
import type { Path, Picked } from '../platform/selector'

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

/** What the owner of a team has of its members. */
export const memberInList = [
  'createdAt',
  'personalData.name',
  'personalData.surname',
  'personalData.email',
  'personalData.images',
  'subscriptionData.compliance',
  'subscriptionData.lastActivity',
] as const satisfies readonly Path<Professional>[]

export interface MemberRow extends Picked<Professional, '_id' | (typeof memberInList)[number]> {
  calculatedClients: NonNullable<Professional['calculatedClients']>
}
