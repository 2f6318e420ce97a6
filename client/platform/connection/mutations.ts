import type { AnyMutation } from './optimistic'

/** The mutations, which run on the server and optimistically on the page, by the names of their methods. */
export const mutations = new Map(
  Object.values(
    import.meta.glob<Record<string, AnyMutation>>('/both/*/mutations.ts', { eager: true, import: 'mutations' }),
  ).flatMap((ofArea) => Object.entries(ofArea)),
)
