// Runs the demonstration for development: the page reloads hot, the server restarts, and the data stay.
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer as listener } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { bundle } from './bundle.mjs'
import { install, root } from './prepare.mjs'

process.chdir(root)
// Set first, since building the server would set it to `production`, which silences Vue's warnings in the page.
process.env.NODE_ENV ||= 'development'
await install()
const { createServer } = await import('vite')

const port = Number(process.env.PORT || 3000)
const serverPort = await freePort()
const folder = mkdtempSync(join(tmpdir(), 'korvana-dev-'))
const built = `build/dev-${port}`
const env = { DEMO_PASSWORD: 'entrenar', ...process.env, PORT: serverPort, ROOT_URL: `http://localhost:${port}` }

let server
/** The settings for pages. The server sends them once it listens. */
let settings
let restarted = Promise.resolve()

const sources = await bundle(['server/dev.ts'], built, { watch: true })
sources.on('event', ({ code }) => {
  if (code === 'BUNDLE_END') restarted = restarted.then(stopServer).then(startServer)
})

const target = `http://127.0.0.1:${serverPort}`
const page = await createServer({
  clearScreen: false,
  logLevel: 'warn',
  server: {
    port,
    strictPort: true,
    proxy: { '/socket': { target, ws: true }, '/files/': target, '/api/': target },
    watch: { ignored: ['**/build/**', '**/data/**'] },
  },
  plugins: [{
    name: 'settings',
    async transformIndexHtml() {
      await restarted
      const attrs = { type: 'application/json', id: 'platform-settings' }
      return [{ tag: 'script', attrs, children: JSON.stringify(settings) }]
    },
  }],
})
await page.listen()

process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => void stopServer().then(() => process.exit()))

/** Starts the server, and waits until it listens or ends. If it fails, it says why, and the next change retries. */
async function startServer() {
  server = fork(`${built}/dev.js`, [folder], { env, execArgv: ['--enable-source-maps'] })
  server.once('message', (told) => (settings = told))
  await Promise.race([once(server, 'message'), once(server, 'exit')])
}

async function stopServer() {
  if (server?.kill()) await once(server, 'exit')
}

async function freePort() {
  const probe = listener().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const { port: free } = probe.address()
  await once(probe.close(), 'close')
  return free
}
