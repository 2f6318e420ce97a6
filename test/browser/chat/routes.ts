import type { Ways } from '../walk/ways'

export default {
  Chat: [{ as: 'laura' }, { as: 'diego' }, { as: 'marta' }],
  socialBoard: { as: 'marta', params: { _id: 'grupo' } },
} satisfies Ways
