import { setTimeout as pause } from 'node:timers/promises'
import type { Area } from './area'

/** The milliseconds that the database has for an answer. */
const patience = 5000

/** For load balancers and monitors. */
export const health = {
  routes: {
    async 'GET /api/health'({ database }) {
      const answered = database.query('SELECT 1').then(() => true, () => false)
      const isWell = await Promise.race([answered, pause(patience, false, { ref: false })])
      return { status: isWell ? 200 : 503, json: { database: isWell } }
    },
  },
} satisfies Area
