import { setTimeout as pause } from 'node:timers/promises'
import type { Area } from './area'
import { hasDiskSpace } from './diskSpace'

/**
 * The milliseconds that the database has for an answer. The embedded one does one thing after the other, and whoever
 * restarted a server for being busy would only make it begin anew; should it die, the server ends by itself.
 */
const timeouts = { server: 5000, embedded: 60_000 }

/** For load balancers and monitors. */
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
