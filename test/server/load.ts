import { randomBytes } from 'node:crypto'
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

/** What no compression makes small. */
export const noise = (length: number) => randomBytes(length).toString('base64').slice(0, length)

export const megabytesIn = (folder: string) => readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .reduce((sum, file) => sum + statSync(join(folder, file)).size, 0) / 1e6
