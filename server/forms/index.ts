import type { Area } from '@/server/platform/area'
import { formMethods } from './answers'
import { templateMethods } from './templates'

/** Questionnaires and their answers. */
export const forms = {
  methods: { ...templateMethods, ...formMethods },
} satisfies Area
