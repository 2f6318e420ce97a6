import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'

type Person = Pick<Client, 'personalData'> | Pick<Professional, 'personalData'>

/** A trainer has no name before the first-run wizard. */
export const fullName = ({ personalData: { name, surname } }: Person): string =>
  [name, surname].filter(Boolean).join(' ')

/** The id of the owner in whose team a trainer works, be it himself. */
export const teamOf = (trainer: { _id: string; subscriptionData?: { teamProfessional?: string } }): string =>
  trainer.subscriptionData?.teamProfessional ?? trainer._id

/** The client has just done something, by which his trainers see who has fallen silent. */
export function markActive({ subscriptionData }: Pick<Client, 'subscriptionData'>): void {
  subscriptionData.compliance = { ...subscriptionData.compliance, lastCalEventCompleted: now() }
}
