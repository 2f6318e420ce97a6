import { type Instant, now } from '@/collections/types'

/** Returns the age in whole years, or undefined for a future date. A birthday begins at midnight UTC. */
export function calculateAge(birthdate: Instant, today: Instant = now()): number | undefined {
  const hasHadBirthday = today.slice(5, 10) >= birthdate.slice(5, 10)
  const years = Number(today.slice(0, 4)) - Number(birthdate.slice(0, 4)) - (hasHadBirthday ? 0 : 1)
  return years >= 0 ? years : undefined
}
