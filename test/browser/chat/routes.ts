import type { Ways } from '../walk/ways'

export default {
  Chat: [{ as: 'laura' }, { as: 'diego' }, { as: 'marta', onlyAtDesks: /^(volver$|laura vidal )/ }],
  socialBoard: { as: 'marta', params: { _id: 'grupo' } },
} satisfies Ways
