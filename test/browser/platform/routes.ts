import type { Ways } from '../walk/ways'

export default {
  styleResources: { keepsLoading: true },
} satisfies Ways
