import type { AnyBody } from './provisional'

/** The bodies that run on the server and at once on the page, by the name of their method. */
export const bodies = new Map(
  Object.values(import.meta.glob<Record<string, AnyBody>>('/both/*/bodies.ts', { eager: true, import: 'bodies' }))
    .flatMap((ofArea) => Object.entries(ofArea)),
)
