import { Refusal } from '@/both/caller'
import { isEmail } from '@/both/rules'

/** E-mail addresses are stored as they were typed, and compared by their key. */
export const emailKey = (email: string) => email.trim().toLowerCase()

export const emailTaken = 'Ya existe una cuenta con este email.'

/** What was typed, as it is stored. */
export function expectEmail(typed: string): string {
  const email = typed.trim()
  if (!isEmail(email)) throw new Refusal('Email no válido')
  return email
}
