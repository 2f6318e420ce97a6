import type { Ways } from '../walk/ways'

export default {
  workoutView: [
    {
      from: ['dashboardClient', async (page) => {
        await page.locator('.entry:has(.fa-dumbbell) button').first().click()
        await page.getByRole('button', { name: 'Entrenar ya' }).click()
        await page.getByRole('button', { name: 'Insertar pesos' }).first().click()
      }],
    },
    { leadsTo: 'dashboardClient' },
  ],
  libraryWorkoutsView: { params: { workoutId: 'new' } },
} satisfies Ways
