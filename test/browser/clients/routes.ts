import type { Ways } from '../walk/ways'

export default {
  clients: [
    { as: 'laura' },
    { as: 'diego' },
    { from: ['clients', (page) => page.getByRole('button', { name: 'Acciones: ' }).first().click()] },
  ],
  dashboardManager: { as: 'diego' },
} satisfies Ways
