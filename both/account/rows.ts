import type { Professional } from '@/collections/professionals'
import type { Path, Picked } from '../platform/selector'

/**
 * A trainer's record in the page's cache. The signed-in trainer's own record is whole (`ownTrainer`). Other trainers
 * have the fields that their audience receives (`server/account/fields.ts`).
 */
export interface TrainerRow extends Partial<Omit<Professional, '_id' | 'personalData' | 'subscriptionData'>> {
  _id: string
  personalData: Partial<Professional['personalData']>
  subscriptionData?: Partial<Professional['subscriptionData']>
}

export const isWhole = (trainer: TrainerRow): trainer is Professional => 'userId' in trainer

/** The fields of a team's members in the owner's list. */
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
