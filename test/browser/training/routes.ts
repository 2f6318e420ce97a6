import type { Ways } from '../walk/ways'

export default {
  workoutView: [
    {
      from: ['dashboardClient', async (page) => {
        await page.locator('.entry:has(.fa-play, .fa-dumbbell) button').first().click()
        await page.getByRole('button', { name: 'Entrenar ya' }).click()
        await page.getByRole('button', { name: 'Insertar pesos' }).first().click()
      }],
    },
    { leadsTo: 'dashboardClient' },
  ],
  // On phones the exercises to choose from are in a dialog.
  libraryWorkoutsView: {
    params: { workoutId: 'new' },
    onlyAtDesks: /^((añadir|ver) |crear ejercicio|cargar mas|busca ejercicios|incluir biblioteca|filtrar por|(todas|alguna de) las etiquetas)/,
  },
} satisfies Ways
