import type { Account } from './database/documents/types'

type Login = Account['logins'][number]

const day = 24 * 60 * 60_000
const lastsDays = 90

export const daysUnused = ({ createdAt, usedAt }: Login) => (Date.now() - Date.parse(usedAt ?? createdAt)) / day

/** True if the login was created or used within the last 90 days. */
export const isAlive = (login: Login) => daysUnused(login) < lastsDays
