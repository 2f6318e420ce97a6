import type { Ways } from '../walk/ways'

export default {
  Chat: [{ as: 'laura' }, { as: 'marta' }],
} satisfies Ways
