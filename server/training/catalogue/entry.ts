import type { catalogueTags } from '@/both/training/tags'

/** An exercise of the shared catalogue, and how it is done. Its id is made of its name, which therefore stays. */
export type Entry = [name: string, tags: (typeof catalogueTags)[number][], description: string]
