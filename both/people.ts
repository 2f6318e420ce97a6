import type { Client } from '@/collections/clients'
import type { Instant } from '@/collections/types'

interface Person {
  personalData: { name?: string; surname?: string; business?: string }
}

const ownName = (person: Person | undefined): string =>
  [person?.personalData.name, person?.personalData.surname].filter(Boolean).join(' ')

/**
 * A trainer has no name of his own before the first-run wizard, and goes by that of his business. This is the name as
 * it is stored; people read `fullName`.
 */
export const storedName = (person: Person | undefined): string =>
  ownName(person) || (person?.personalData.business ?? '')

/** Of all the languages of Spain, and of Portugal. */
const particles = ['de', 'del', 'la', 'las', 'los', 'y', 'i', 'dels', 'da', 'das', 'do', 'dos']
const numerals = ['II', 'III', 'IV']
/** Its words begin with small letters too. */
const georgian = /\p{Script=Georgian}/u

/**
 * Names are stored in capitals, or as their owner typed them at a sign-up: MARÍA DE LA O and maría de la o are María de
 * la O. Where somebody minded the letters they stay, as in McGregor.
 */
export const properName = (name: string): string =>
  name.replace(/\p{L}[\p{L}\p{M}·]*\.?/gu, (word, start: number) => {
    if (numerals.includes(word) || (word !== word.toUpperCase() && name !== name.toLowerCase())) return word
    // Otherwise "İ" becomes an "i" with a combining dot, and is drawn with two.
    const small = word.replaceAll('İ', 'i').toLowerCase()
    const isSmall = georgian.test(word) || (start > 0 && particles.includes(small))
    return isSmall ? small : word.charAt(0).toUpperCase() + small.slice(1)
  })

/** A business keeps its capitals. */
export const fullName = (person: Person | undefined): string => properName(ownName(person)) || storedName(person)

/** The id of the owner in whose team a trainer works; an owner's is their own. */
export const teamOf = (trainer: { _id: string; subscriptionData?: { teamProfessional?: string } }): string =>
  trainer.subscriptionData?.teamProfessional ?? trainer._id

/** Trainers who work with a client have accepted them; whoever is archived has only been shown the door. */
export function markAccepted({ subscriptionData }: Pick<Client, 'subscriptionData'>): void {
  if (!subscriptionData.archived) delete subscriptionData.isUninvited
}

/** The client has just done something, by which their trainers see who has fallen silent. */
export function markActive({ subscriptionData }: Pick<Client, 'subscriptionData'>, at: Instant): void {
  subscriptionData.compliance = { ...subscriptionData.compliance, lastCalEventCompleted: at }
}
