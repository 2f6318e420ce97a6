import { setTimeout as pause } from 'node:timers/promises'
import type { Area } from './area'
import { hasDiskSpace } from './diskSpace'

/**
 * Milliseconds without an answer until the database counts as down. The embedded one runs one statement at a time, and
 * may only be busy: after a restart, the same work would begin again. If it dies, the server ends by itself.
 */
const timeouts = { server: 5000, embedded: 60_000 }

/** The health check for load balancers and monitors. */
export const health = {
  routes: {
    async 'GET /api/health'({ database, settings }) {
      const answered = database.query(`SELECT 1 WHERE current_setting('transaction_read_only') = 'off'`)
        .then(({ length }) => length > 0, () => false)
      const longest = timeouts[database.shared ? 'server' : 'embedded']
      const isWell = await Promise.race([answered, pause(longest, false, { ref: false })])
      const disk = hasDiskSpace(settings.DATA_DIR)
      return { status: isWell && disk ? 200 : 503, json: { database: isWell, disk } }
    },
  },
} satisfies Area
