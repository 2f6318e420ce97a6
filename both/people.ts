import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'

type Person = Pick<Client, 'personalData'> | Pick<Professional, 'personalData'>

/** A trainer has no name before the first-run wizard. */
export const fullName = ({ personalData: { name, surname } }: Person): string =>
  [name, surname].filter(Boolean).join(' ')
