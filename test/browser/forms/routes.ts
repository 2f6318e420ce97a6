import type { Ways } from '../walk/ways'

export default {
  completeOtherForm: [
    {},
    { from: ['dashboardClient', (page) => page.getByRole('button', { name: 'Completar' }).click()] },
  ],
} satisfies Ways
