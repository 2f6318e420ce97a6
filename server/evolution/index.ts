import type { Area } from '@/server/platform/area'
import { entryMethods } from './entries'

/** How a client's body changes. */
export const evolution = {
  methods: entryMethods,
} satisfies Area
