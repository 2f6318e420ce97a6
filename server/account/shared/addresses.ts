import { Refusal } from '@/both/platform/caller'
import { isEmail } from '@/both/rules'

export { emailKey } from '@/server/platform/mail/recipients'

export const emailTaken = 'Ya existe una cuenta con este email.'

/** Returns a typed address as it is stored, or refuses it. */
export function expectEmail(typed: string): string {
  const email = typed.trim()
  if (!isEmail(email)) throw new Refusal('Email no válido')
  return email
}
