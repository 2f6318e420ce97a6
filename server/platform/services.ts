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

/** The services that all parts of the server use. */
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
  /** Aborted when the server closes. Work that may take minutes has to end then, since the server waits for it. */
  closing: AbortSignal
}

/** The operations that mutations leave to the server. Each is in the area that it is about. Pages cannot call them. */
export type Operations = {
  [K in keyof ServerOperations]: (services: Services, ...args: Parameters<ServerOperations[K]>) => Promise<void>
}
