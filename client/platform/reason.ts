import type { RefusalKind } from '@/both/platform/caller'
import { CallError } from './connection/serverConnection'

/** Returns the text that tells a person about an error: the server's reason, if it has given one. */
export function reasonOf(error: unknown): string {
  const reason = typeof error === 'object' && error !== null && 'reason' in error && error.reason
  return typeof reason === 'string' && reason ? reason : 'Algo ha ido mal. Inténtalo de nuevo.'
}

/** Returns the kind of a refusal, which code can rely on. The reason is only for people. */
export const kindOf = (error: unknown): RefusalKind | undefined => (error instanceof CallError ? error.kind : undefined)
