import { idOf, type Ways } from '../walk/ways'

export default {
  clientPlanification: { onlyAtDesks: /^(hoy|(ayuda: )?borrar d[ií]as)$/ },
  dashboardClient: { as: 'marta' },
  dashboardClientPast: { as: 'marta' },
  cardioView: [
    {},
    { from: ['dashboardClient', (page) => page.getByRole('button', { name: 'Cardio' }).first().click()] },
  ],
  viewCustomEventClient: {
    async params(line) {
      await line.subscribe('account')
      await line.subscribe('calEvents', idOf(line.cache.collection('accounts').findOne()), -1, new Date().toISOString())
      const activity = line.cache.collection('calEvents').findOne(({ type }) => type === 'registerActivity')
      return { calEventId: idOf(activity) }
    },
  },
} satisfies Ways
