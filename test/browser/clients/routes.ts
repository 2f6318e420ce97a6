import type { Ways } from '../walk/ways'

const onlyAtDesks = /^(etiquetar clientes|ver compras recientes|añadir nuevo cliente)$/

export default {
  clients: [
    { as: 'laura', onlyAtDesks },
    { as: 'diego', onlyAtDesks },
    { from: ['clients', (page) => page.getByRole('button', { name: 'Acciones: ' }).first().click()], onlyAtDesks },
  ],
  dashboardManager: { as: 'diego' },
} satisfies Ways
