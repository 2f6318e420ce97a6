import type { RefusalKind } from '@/both/platform/caller'
import { CallError } from './connection/serverConnection'

/** What to tell a person about an error: the server's reason when it gave one. */
export function reasonOf(error: unknown): string {
  const reason = typeof error === 'object' && error !== null && 'reason' in error && error.reason
  return typeof reason === 'string' && reason ? reason : 'Algo ha ido mal. Inténtalo de nuevo.'
}

/** What a page goes by; the reason is for people alone. */
export const kindOf = (error: unknown): RefusalKind | undefined => (error instanceof CallError ? error.kind : undefined)
