import type { Ways } from '../walk/ways'

export default {
  dashboardClient: { as: 'marta' },
  dashboardClientPast: { as: 'marta' },
} satisfies Ways
