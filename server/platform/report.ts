import { Refusal } from '@/both/platform/caller'
import { DatabaseLost } from './database/engines/database'
import { isDiskFull } from './diskSpace'

/** Tells the operator what has failed. That the database has gone is told once, and not for all that it makes fail. */
export function report(what: string, error: unknown): void {
  if (error instanceof DatabaseLost) return
  console.error(`${what}:`, said(error))
}

/** Only its words: what an error carries beside them may be a password, or what people have stored. */
export function said(error: unknown): string {
  if (error instanceof Refusal) return error.reason
  if (!(error instanceof Error)) return String(error)
  if (isDiskFull(error)) return 'el disco está lleno. Libera espacio.'
  const { message, stack, code, syscall, cause }: NodeJS.ErrnoException = error
  // What the system refuses is no fault of the code, and where it was asked helps nobody.
  const own = syscall && message ? message : `${stack ?? message}${code ? ` (${code})` : ''}`
  return cause ? `${own}\n${said(cause)}` : own
}
