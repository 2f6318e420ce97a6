import { idOf, type Ways } from '../walk/ways'

export default {
  checkoutPay: [{ as: 'marta', query: { product: 'plan2' } }, { query: { product: 'plan2' }, leadsTo: 'checkout' }],
  checkoutPayAddon: {
    as: 'marta',
    async query(line) {
      await line.subscribe('allActiveAddonsForClient')
      return { addon: idOf(line.cache.collection('addons').findOne()) }
    },
  },
  viewHistorySessionVouchers: [{ as: 'marta' }, { as: 'javier' }],
} satisfies Ways
