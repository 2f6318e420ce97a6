import type { Account } from './database/documents/types'

type Login = Account['logins'][number]

const day = 24 * 60 * 60_000
const lastsDays = 90

export const daysUnused = ({ createdAt, usedAt }: Login) => (Date.now() - Date.parse(usedAt ?? createdAt)) / day

/** A login that nobody uses ends by itself. */
export const isAlive = (login: Login) => daysUnused(login) < lastsDays
