import type { Ways } from '../walk/ways'

export default {
  liveSessionViewClient: [
    {},
    { from: ['bookSessions', (page) => page.getByRole('button', { name: 'funcional' }).first().click()] },
    { from: ['dashboardClient', (page) => page.getByRole('button', { name: 'Pilates online' }).first().click()] },
  ],
} satisfies Ways
