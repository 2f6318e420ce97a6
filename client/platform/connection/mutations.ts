import type { AnyMutation } from './optimistic'

/** The mutations that run on the server and at once on the page, by the name of their method. */
export const mutations = new Map(
  Object.values(
    import.meta.glob<Record<string, AnyMutation>>('/both/*/mutations.ts', { eager: true, import: 'mutations' }),
  ).flatMap((ofArea) => Object.entries(ofArea)),
)
