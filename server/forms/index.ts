import type { Area } from '@/server/platform/area'
import { formMethods } from './answers'

/** Questionnaires and their answers. */
export const forms = {
  methods: formMethods,
} satisfies Area
