import type { Client } from '@/collections/clients'
import { now } from '@/collections/types'

interface Person {
  personalData: { name?: string; surname?: string; business?: string }
}

/** A trainer has no name of his own before the first-run wizard, and goes by that of his business. */
export const fullName = (person: Person | undefined): string =>
  [person?.personalData.name, person?.personalData.surname].filter(Boolean).join(' ')
  || (person?.personalData.business ?? '')

/** The id of the owner in whose team a trainer works; an owner's is their own. */
export const teamOf = (trainer: { _id: string; subscriptionData?: { teamProfessional?: string } }): string =>
  trainer.subscriptionData?.teamProfessional ?? trainer._id

/** Trainers who work with a client have accepted them. */
export function markAccepted({ subscriptionData }: Pick<Client, 'subscriptionData'>): void {
  delete subscriptionData.isUninvited
}

/** The client has just done something, by which their trainers see who has fallen silent. */
export function markActive({ subscriptionData }: Pick<Client, 'subscriptionData'>): void {
  subscriptionData.compliance = { ...subscriptionData.compliance, lastCalEventCompleted: now() }
}
