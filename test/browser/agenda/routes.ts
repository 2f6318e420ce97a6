import type { Ways } from '../walk/ways'

export default {
  liveSessions: [{}, { from: ['liveSessions', (page) => page.locator('.selectSession').first().click()] }],
  liveSessionViewClient: [
    {},
    { from: ['bookSessions', (page) => page.getByRole('button', { name: 'funcional' }).first().click()] },
    { from: ['dashboardClient', (page) => page.getByRole('button', { name: 'Pilates online' }).first().click()] },
  ],
} satisfies Ways
