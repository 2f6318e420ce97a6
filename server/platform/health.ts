import { setTimeout as pause } from 'node:timers/promises'
import type { Area } from './area'
import { hasDiskSpace } from './diskSpace'

/**
 * Milliseconds until the database counts as down. The embedded one runs one statement after the other, and to restart a
 * busy server would only make it begin again. If that database dies, the server ends by itself.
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
