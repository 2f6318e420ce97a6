import type { Area } from '@/server/platform/area'
import { entryMethods } from './entries'
import { metricMethods } from './metrics'

/** How a client's body changes. */
export const evolution = {
  methods: { ...entryMethods, ...metricMethods },
} satisfies Area
