import type { FileStore } from '@tus/file-store'
import type { ServerOperations } from '@/both/platform/mutation'
import type { Background } from './background'
import type { Changes } from './database/documents/changes'
import type { Database } from './database/engines/database'
import type { ServerStore } from './database/store'
import type { Limits } from './limits/limits'
import type { Mailer } from './mail/mailer'
import type { PushSender } from './push'
import type { SecretKey } from './secretKey'
import type { Settings } from './settings'

/** What the server's parts work with. */
export interface Services {
  db: ServerStore
  database: Database
  changes: Changes
  limits: Limits
  mail: Mailer
  push: PushSender
  settings: Settings
  secretKey: SecretKey
  files: FileStore
  operations: Operations
  background: Background
  /** Ends work that may take minutes: a server that closes waits for all that is under way. */
  closing: AbortSignal
}

/** What mutations leave to the server, each from the area that it is about. No page can call these. */
export type Operations = {
  [K in keyof ServerOperations]: (services: Services, ...args: Parameters<ServerOperations[K]>) => Promise<void>
}
