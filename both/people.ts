import type { Client } from '@/collections/clients'
import type { Instant } from '@/collections/types'

interface Person {
  personalData: { name?: string; surname?: string; business?: string }
}

const ownName = (person: Person | undefined): string =>
  [person?.personalData.name, person?.personalData.surname].filter(Boolean).join(' ')

/**
 * Returns a person's name as it is stored. For people to read, there is `fullName`. A trainer has no name before the
 * first-run wizard, so the name of the business takes its place.
 */
export const storedName = (person: Person | undefined): string =>
  ownName(person) || (person?.personalData.business ?? '')

/** Words in names that begin with a small letter, in all the languages of Spain and in Portuguese. */
const particles = ['de', 'del', 'la', 'las', 'los', 'y', 'i', 'dels', 'da', 'das', 'do', 'dos']
const numerals = ['II', 'III', 'IV']
/** Matches Georgian letters: names in this script begin with a small letter. */
const georgian = /\p{Script=Georgian}/u

/**
 * Returns a name with the capital letters that people expect: MARÍA DE LA O and maría de la o become María de la O.
 * Names are stored in capitals, or as they were typed at the sign-up. Mixed letters stay, as in McGregor.
 */
export const properName = (name: string): string =>
  name.replace(/\p{L}[\p{L}\p{M}·]*\.?/gu, (word, start: number) => {
    const isMixed = word !== word.toUpperCase() && name !== name.toLowerCase()
    if (isMixed || numerals.includes(word)) return word
    // Otherwise "İ" becomes an "i" with a combining dot, and is drawn with two.
    const small = word.replaceAll('İ', 'i').toLowerCase()
    const isSmall = georgian.test(word) || (start > 0 && particles.includes(small))
    return isSmall ? small : word.charAt(0).toUpperCase() + small.slice(1)
  })

/** Returns a person's name as people read it. The name of a business keeps its capitals. */
export const fullName = (person: Person | undefined): string => properName(ownName(person)) || storedName(person)

/** Returns the id of the owner of a trainer's team, which for an owner is their own. */
export const teamOf = (trainer: { _id: string; subscriptionData?: { teamProfessional?: string } }): string =>
  trainer.subscriptionData?.teamProfessional ?? trainer._id

/** Marks a client as accepted, because a trainer has worked with them. Archiving does not count. */
export function markAccepted({ subscriptionData }: Pick<Client, 'subscriptionData'>): void {
  if (!subscriptionData.archived) delete subscriptionData.isUninvited
}

/** Notes the time of the client's last activity, by which trainers see who has become inactive. */
export function markActive({ subscriptionData }: Pick<Client, 'subscriptionData'>, at: Instant): void {
  subscriptionData.compliance = { ...subscriptionData.compliance, lastCalEventCompleted: at }
}
