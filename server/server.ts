import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { join } from 'node:path'
import { WebSocketServer } from 'ws'
import { Refusal } from '@/both/platform/caller'
import { longestMessage } from '@/both/platform/protocol'
import { indexes, jobs, methods, operations, previews, publications, routes, starts } from './declarations'
import { addressOf, isOwnPage, proxyNotice } from './platform/address'
import { Background } from './platform/background'
import { ConnectedPages } from './platform/connection/connectedPages'
import { afterNewConnections, limitConnections } from './platform/connection/door'
import { type Declarations, PageConnection } from './platform/connection/pageConnection'
import { startHeartbeat } from './platform/connection/wire'
import { Changes } from './platform/database/documents/changes'
import { openDatabase } from './platform/database/engines/open'
import { newProcessName } from './platform/database/processes/vanished'
import { openStore } from './platform/database/store'
import { makePrivate } from './platform/dataFolder'
import type { Publication } from './platform/declare'
import { openFiles } from './platform/files/files'
import { openFileFolder } from './platform/files/folder'
import { type Scheduler, startJobs } from './platform/jobs'
import { Limits } from './platform/limits/limits'
import { quotaJobs } from './platform/limits/quota'
import { hasHung, loadHangs } from './platform/limits/watchdog'
import { Requester, resume } from './platform/limits/work'
import { givenToVisitors } from './platform/live/forVisitors'
import { openMailer } from './platform/mail/mailer'
import { forgetOldCalls } from './platform/once'
import { servePage } from './platform/page'
import { openPush } from './platform/push'
import { isForRoutes, type Routes, serveRoutes } from './platform/routes'
import { openSecretKey } from './platform/secretKey'
import type { Services } from './platform/services'
import { blame, type Settings } from './platform/settings'
import { transaction } from './platform/transaction'
import { update } from './platform/updates'
import { updates } from './updates'

export interface Server {
  address: string
  services: Services
  /** Finishes the pending calls and the mails that they have caused, then ends. */
  close(): Promise<void>
}

export interface Options {
  /** The folder with the built page. Without it, no page is served. */
  page?: string
  /** True to keep the database in memory only. */
  throwaway?: boolean
  /** A dump with which a throwaway server begins its embedded database. That is faster than creating one. */
  databaseDump?: Blob
  declarations?: Declarations & { routes?: Routes }
  /** True for a server that only answers. It runs no jobs, no updates and nothing that areas do at a start. */
  idle?: boolean
  /** Milliseconds between two heartbeats, which tell whether a page is still there. */
  heartbeat?: number
}

/**
 * Connections that may wait to be accepted. After a restart all pages connect at once, and a page that finds the queue
 * full retries only seconds later.
 */
const backlog = 4096

/** Browsers send a long message in fragments of some 64 KB. */
const mostParts = { maxFragments: 1000 }

export async function startServer(given: Settings, options: Options = {}): Promise<Server> {
  const processName = newProcessName()
  await makePrivate(given.DATA_DIR).catch(blame('DATA_DIR'))
  const folder = options.throwaway ? undefined : join(given.DATA_DIR, 'database')
  const database = await openDatabase({ url: given.DATABASE_URL, folder, dump: options.databaseDump, processName })
  const changes = new Changes()
  const db = await openStore(database, changes, processName, indexes)
    .catch(blame(given.DATABASE_URL ? 'DATABASE_URL' : 'DATA_DIR'))
  const limits = new Limits(given.LIMIT_FACTOR)
  if (database.shared) await limits.share(database, processName)
  await loadHangs(given.DATA_DIR, limits)
  const secretKey = await openSecretKey(given, async () => !(await db.accounts.count({}))).catch(blame('DATA_DIR'))
  const folderOfFiles = await openFileFolder(given, db).catch(blame('DATA_DIR'))

  // Longer than the minute for which load balancers keep a connection. If it ended here first, a request would be lost.
  const http = createServer({ keepAliveTimeout: 75_000 })
  // Node.js reads all requests of a connection at once, even those that do not wait for earlier answers.
  http.maxRequestsPerSocket = 100
  await limitConnections(http)
  const listening = new Promise<void>((resolve, reject) =>
    http.once('error', reject).listen(given.PORT, given.HOST, backlog, resolve))
  await listening.catch(blame('HOST, PORT'))
  if (!given.ROOT_URL && given.HOST === '127.0.0.1' && await isElsewhere(given.PORT)) {
    blame('HOST, PORT')(Object.assign(new Error('[::1]'), { code: 'EADDRINUSE' }))
  }
  const { port } = http.address() as AddressInfo
  const isLocal = ['127.0.0.1', '0.0.0.0', '::'].includes(given.HOST)
  const own = isLocal ? 'localhost' : given.HOST.replace(/.*:.*/, '[$&]')
  const settings = { ...given, ROOT_URL: given.ROOT_URL || `http://${own}:${port}` }
  const closing = new AbortController()
  const services: Services = {
    db, database, changes, settings, secretKey, limits,
    operations,
    mail: openMailer(settings, { db, limits, closing: closing.signal }),
    push: openPush(settings),
    files: folderOfFiles,
    background: new Background(),
    closing: closing.signal,
  }

  // The port is open already. Requests that arrive meanwhile wait for `started`.
  const started = options.idle ? Promise.resolve(undefined) : startAreas(services)

  const api = serveRoutes(services, options.declarations?.routes ?? routes)
  const files = openFiles(services)
  const lists: Record<string, Publication> = publications
  const page = options.page
    && servePage(options.page, services, previews, (name, args) => givenToVisitors(services, lists[name]!, args))
  function answer(request: IncomingMessage, response: ServerResponse): void {
    if (settings.ROOT_URL.startsWith('https:')) response.setHeader('Strict-Transport-Security', 'max-age=31536000')
    if (request.url?.startsWith('/files/')) files.answer(request, response)
    else if (isForRoutes(request.url)) void api(request, response)
    else if (page) page(request, response)
    else response.writeHead(404).end()
  }
  const connectedPages = new ConnectedPages(given.LIMIT_FACTOR)
  const allAreIn = afterNewConnections(http)
  http.on('request', (request, response) => {
    // Read at once, because a connection that has ended does not know its address any more.
    const address = addressOf(request, settings.TRUST_PROXY)
    void started.then(allAreIn).then(async () => {
      // Without the query, which may contain a secret, and cut to the length that other threads can read.
      const name = `${request.method}:${request.url?.split('?', 1)[0]}`.slice(0, 200)
      // This request has hung the server before, and the page would send it again.
      if (hasHung(limits, address, name)) return void response.writeHead(503).end()
      await resume({ name, requester: new Requester(address) })
      if (!response.destroyed) answer(request, response)
    })
  })

  const connections = new Set<PageConnection>()
  const noticeProxy = proxyNotice(settings.TRUST_PROXY)
  const sockets = new WebSocketServer({
    server: http,
    path: '/socket',
    maxPayload: longestMessage,
    // A few compressed bytes of a page could become millions. What the server sends is compressed by
    // `connection/wire.ts`.
    perMessageDeflate: false,
    // Reads one message of each page in a turn of the event loop, however many have arrived.
    allowSynchronousEvents: false,
    ...mostParts,
    verifyClient({ req }, admit) {
      const address = addressOf(req, settings.TRUST_PROXY)
      void started.then(allAreIn).then(() => {
        const hasRoom = connectedPages.hasRoomFor(address)
        admit(hasRoom && isOwnPage(req.headers, settings), hasRoom ? 401 : 429)
      })
    },
  })
  sockets.on('connection', (socket, request) => {
    noticeProxy(request)
    const requester = connectedPages.add(socket, addressOf(request, settings.TRUST_PROXY), request.socket)
    const declarations = options.declarations ?? { methods, publications }
    const connection = new PageConnection(socket, requester, connectedPages, services, declarations)
    connections.add(connection)
    startHeartbeat(socket, request.socket, options.heartbeat ?? 30_000)
    socket.on('close', () => connections.delete(connection))
  })

  const scheduler = await started
  return {
    address: settings.ROOT_URL,
    services,
    async close() {
      closing.abort(new Refusal('Korvana se reinicia. Vuelve a intentarlo en un minuto.'))
      http.close()
      sockets.close()
      files.close()
      await Promise.all([...connections].map((connection) => connection.finish()))
      await scheduler?.close()
      await services.background.finish()
      http.closeAllConnections()
      limits.close()
      await changes.otherProcesses?.close()
      await database.close()
    },
  }
}

/** True if another program has the port on `::1`. Browsers try this address of `localhost` first, and would open it. */
const isElsewhere = (port: number) => new Promise<boolean>((resolve) => {
  const socket = connect(port, '::1', () => resolve(true)).once('error', () => resolve(false))
  socket.once('connect', () => socket.destroy())
})

async function startAreas(services: Services): Promise<Scheduler> {
  await update(services, updates)
  for (const start of starts) {
    await transaction(services, async (context) => {
      await context.lock('start')
      await start(context)
    })
  }
  return startJobs(services, { forgetOldCalls, ...quotaJobs, ...jobs })
}
