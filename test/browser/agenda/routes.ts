import type { Ways } from '../walk/ways'

const agenda = /^(hoy|mes|semana|mes (anterior|siguiente)|ver todas las sesiones|carmen ortega|marta ruiz|javier molina)$/

export default {
  // On phones the agenda has its own screen, by months.
  'dashboardProfessional': { onlyAtDesks: agenda },
  'nextTaskProfessional': { onlyAtDesks: agenda },
  'scheduleProfessional': { onlyAtDesks: agenda },
  'scheduleProfessional/week': { onlyAtDesks: agenda },
  'liveSessions': [
    { onlyAtDesks: /^añadir nueva sesión$/ },
    {
      from: ['liveSessions', (page) => page.locator('.selectSession').first().click()],
      // The names are those of the next session's clients, and which session is next depends on the hour.
      onlyAtDesks: /^(añadir nueva sesión|editar|eliminar|carmen ortega|marta ruiz|javier molina)$/,
    },
  ],
  'liveSessionViewClient': [
    {},
    { from: ['bookSessions', (page) => page.getByRole('button', { name: 'funcional' }).first().click()] },
    { from: ['dashboardClient', (page) => page.getByRole('button', { name: 'Pilates online' }).first().click()] },
  ],
} satisfies Ways
