import type { catalogueTags } from '@/both/training/tags'

/** An exercise of the shared catalogue. Its name never changes, because the id is made from it. */
export type Entry = [name: string, tags: (typeof catalogueTags)[number][], description: string]
