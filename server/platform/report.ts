import { Refusal } from '@/both/platform/caller'
import { DatabaseLost } from './database/database'

/** Tells the operator what has failed. That the database has gone is told once, and not for all that it makes fail. */
export function report(what: string, error: unknown): void {
  if (error instanceof DatabaseLost) return
  console.error(`${what}:`, error instanceof Refusal ? error.reason : error)
}
