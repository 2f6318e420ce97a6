import type { Area } from '@/server/platform/area'
import { entryMethods } from './entries'
import { metricMethods } from './metrics'

/** A client's evolution: checks, photos and metrics. */
export const evolution = {
  methods: { ...entryMethods, ...metricMethods },
} satisfies Area
