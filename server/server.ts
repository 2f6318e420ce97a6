import { randomUUID } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { WebSocketServer } from 'ws'
import { indexes, methods, operations, publications } from './declarations'
import { Connection, type Declarations } from './platform/connection'
import { Changes } from './platform/database/changes'
import { openDatabase } from './platform/database/database'
import { openStore } from './platform/database/store'
import { openFiles } from './platform/files/files'
import { openFileFolder } from './platform/files/folder'
import { openMailer } from './platform/mail/mailer'
import { servePage } from './platform/page'
import { openPush } from './platform/push'
import { openSecretKey } from './platform/secretKey'
import type { Services } from './platform/services'
import { blame, type Settings } from './platform/settings'

export interface Server {
  address: string
  services: Services
  /** Lets the calls under way finish, then ends. */
  close(): Promise<void>
}

export interface Options {
  /** Where the built page lies; without it only the socket is served. */
  page?: string
  /** Nothing is kept: the database lives in memory. */
  throwaway?: boolean
  /** A dumped embedded database for a throwaway server to start from, which is quicker than making one. */
  databaseDump?: Blob
  declarations?: Declarations
}

const longestMessage = 8 * 1024 * 1024
const pulse = 30_000

export async function startServer(given: Settings, options: Options = {}): Promise<Server> {
  const processName = `korvana-${randomUUID()}`
  const folder = options.throwaway ? undefined : join(given.DATA_DIR, 'database')
  const database = await openDatabase({ url: given.DATABASE_URL, folder, dump: options.databaseDump, processName })
  const changes = new Changes()
  const db = await openStore(database, changes, processName, indexes)
  const secretKey = await openSecretKey(given)
  const folderOfFiles = await openFileFolder(given, db)

  // Load balancers keep a line for a minute; one that ended here first would lose a request.
  const http = createServer({ keepAliveTimeout: 75_000 })
  const listening = new Promise<void>((resolve, reject) =>
    http.once('error', reject).listen(given.PORT, given.HOST, resolve))
  await listening.catch(blame('HOST, PORT'))
  const { port } = http.address() as AddressInfo
  const settings = { ...given, ROOT_URL: given.ROOT_URL || `http://localhost:${port}` }
  const services: Services = {
    db, database, changes, settings, secretKey,
    operations,
    mail: openMailer(settings),
    push: openPush(settings),
    files: folderOfFiles,
  }

  const files = openFiles(services)
  const page = options.page && servePage(options.page, settings)
  http.on('request', (request, response) => {
    if (request.url?.startsWith('/files/')) files.answer(request, response)
    else if (page) page(request, response)
    else response.writeHead(404).end()
  })

  const connections = new Set<Connection>()
  const sockets = new WebSocketServer({
    server: http,
    path: '/socket',
    maxPayload: longestMessage,
    perMessageDeflate: { threshold: 4096, serverNoContextTakeover: true, clientNoContextTakeover: true },
    verifyClient: ({ req }: { req: IncomingMessage }) => isOwnPage(req, settings),
  })
  sockets.on('connection', (socket, request) => {
    const address = request.socket.remoteAddress ?? ''
    const connection = new Connection(socket, address, services, options.declarations ?? { methods, publications })
    connections.add(connection)
    // A page that has vanished without a word does not answer.
    let answered = true
    socket.on('pong', () => (answered = true))
    const beat = setInterval(() => {
      if (!answered) return socket.terminate()
      answered = false
      socket.ping()
    }, pulse)
    socket.on('close', () => {
      clearInterval(beat)
      connections.delete(connection)
    })
  })

  return {
    address: settings.ROOT_URL,
    services,
    async close() {
      http.close()
      sockets.close()
      await files.close()
      await Promise.all([...connections].map((connection) => connection.finish()))
      http.closeAllConnections()
      await database.close()
    },
  }
}

/** Another site's page must not speak for whoever is signed in here. */
function isOwnPage({ headers: { origin, host } }: IncomingMessage, { ROOT_URL }: Settings): boolean {
  // Browsers say "null" for pages that come from nowhere.
  return !origin || origin === new URL(ROOT_URL).origin || origin.replace(/^https?:\/\//, '') === host
}
