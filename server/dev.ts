import { startDemo } from './demo/start'
import { run } from './platform/run'
import { publicPart } from './platform/settings'

/** The server of `npm run dev`. That script serves the page itself, and passes a folder that outlasts restarts. */
await run(async () => {
  const server = await startDemo(process.argv[2]!, {})
  process.send?.(publicPart(server.services.settings))
  return server
})
