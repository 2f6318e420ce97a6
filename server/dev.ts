import { startDemo } from './demo/start'
import { run } from './platform/run'
import { publicPart } from './platform/settings'

/** The server of `npm run dev`, which serves the page itself and names the folder that outlasts the restarts. */
await run(async () => {
  const server = await startDemo(process.argv[2]!, {})
  process.send?.(publicPart(server.services.settings))
  return server
})
