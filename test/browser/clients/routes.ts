import type { Ways } from '../walk/ways'

export default {
  clients: [{ as: 'laura' }, { as: 'diego' }],
  dashboardManager: { as: 'diego' },
} satisfies Ways
