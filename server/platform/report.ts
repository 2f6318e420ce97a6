import { Refusal } from '@/both/platform/caller'
import { DatabaseLost } from './database/engines/database'
import { isDiskFull } from './diskSpace'

/** Logs an error for the operator. An outage of the database is logged elsewhere, once for all that fails with it. */
export function report(what: string, error: unknown): void {
  if (error instanceof DatabaseLost) return
  console.error(`${what}:`, messageOf(error))
}

/** Returns only the text of an error. Its other properties may contain passwords, or what people have stored. */
export function messageOf(error: unknown): string {
  if (error instanceof Refusal) return error.reason
  if (!(error instanceof Error)) return String(error)
  if (isDiskFull(error)) return 'el disco está lleno. Libera espacio.'
  const { message, stack, code, syscall, cause }: NodeJS.ErrnoException = error
  // Errors of the system are not faults of the code, so the stack would not help.
  const own = syscall && message ? message : `${stack ?? message}${code ? ` (${code})` : ''}`
  return cause ? `${own}\n${messageOf(cause)}` : own
}
