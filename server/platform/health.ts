import { setTimeout as pause } from 'node:timers/promises'
import type { Area } from './area'
import { hasRoom } from './room'

/** The milliseconds that the database has for an answer. */
const patience = 5000

/** For load balancers and monitors. */
export const health = {
  routes: {
    async 'GET /api/health'({ database, settings }) {
      const answered = database.query('SELECT 1').then(() => true, () => false)
      const isWell = await Promise.race([answered, pause(patience, false, { ref: false })])
      const disk = hasRoom(settings.DATA_DIR)
      return { status: isWell && disk ? 200 : 503, json: { database: isWell, disk } }
    },
  },
} satisfies Area
