import { type Caller, visitor } from '@/both/platform/caller'
import { Identity } from '../connection/identity'
import type { SecretKey } from '../secretKey'
import type { Services } from '../services'

/**
 * Finds out who requests a file. Browsers request pictures without the page's login, so the page stores a key for files
 * as a cookie. The key names the login, and is valid only as long as that.
 */

const day = 24 * 60 * 60
const lastsDays = 30
const purpose = 'files'

export interface FileKey {
  key: string
  /** Seconds for which the key is valid. */
  seconds: number
}

/** Creates a key. It changes only once a day, since the browser fetches all files again with a new one. */
export function fileKey(secretKey: SecretKey, accountId: string, login: string): FileKey {
  const now = Math.floor(Date.now() / 1000)
  const end = (Math.floor(now / day) + lastsDays) * day
  const text = `${accountId}.${login}.${end}`
  return { key: `${text}.${secretKey.sign(purpose, text)}`, seconds: end - now }
}

const passLasts = 5 * 60
const passPurpose = (path: string) => `${purpose} ${path}`

/**
 * Creates the key for a link that opens in the phone's own browser, which has no cookie. It is valid for this address
 * only, and for five minutes.
 */
export function passFor(secretKey: SecretKey, accountId: string, login: string, path: string): string {
  const text = `${accountId}.${login}.${Math.floor(Date.now() / 1000) + passLasts}`
  return `${text}.${secretKey.sign(passPurpose(path), text)}`
}

/** The people who fetch and upload files, with their current rights. */
export class FileCallers {
  private readonly known = new Map<string, { identity: Promise<Identity>; idle: NodeJS.Timeout }>()

  constructor(private readonly services: Services) {}

  /** Returns the callers for all cookies. Each account has its own, since tabs may be signed in to different ones. */
  callersOf(cookies: string | null | undefined): Promise<Caller[]> {
    const keys = [...(cookies ?? '').matchAll(/(?:^|; )files[\w-]*=([^;]+)/g)].map(([, key = '']) => key)
    // Without duplicates: each caller's rights are checked, and a key that is sent a hundred times must not cost more.
    return Promise.all([...new Set(keys)].map((key) => this.holderOf(key, purpose)))
  }

  /** Returns the caller for whom the key in this link was created. */
  bearerOf({ pathname, searchParams }: URL): Promise<Caller> {
    return this.holderOf(searchParams.get('pass') ?? '', passPurpose(pathname))
  }

  close(): void {
    for (const key of this.known.keys()) this.forget(key)
  }

  private async holderOf(key: string, signedFor: string): Promise<Caller> {
    const [, text, end, signature] = /^([\w-]+\.[\w-]+\.(\d+))\.([\w-]+)$/.exec(key) ?? []
    if (!text || !signature || Number(end) * 1000 < Date.now()) return visitor
    if (!this.services.secretKey.isSigned(signedFor, text, signature)) return visitor
    return (await this.identityOf(text)).caller
  }

  /** Keeps the owner of a key signed in until five minutes after its last use, since a page requests many pictures. */
  private identityOf(key: string): Promise<Identity> {
    let known = this.known.get(key)
    if (!known) {
      const idle = setTimeout(() => this.forget(key), 5 * 60_000).unref()
      this.known.set(key, (known = { identity: this.signIn(key), idle }))
      known.identity.catch(() => this.forget(key))
    }
    known.idle.refresh()
    return known.identity
  }

  private async signIn(key: string): Promise<Identity> {
    const [accountId = '', login = ''] = key.split('.')
    const identity = new Identity(this.services, { changed() {}, settling() {}, lost: () => this.forget(key) })
    await identity.signIn(accountId, login)
    return identity
  }

  private forget(key: string): void {
    const known = this.known.get(key)
    this.known.delete(key)
    clearTimeout(known?.idle)
    known?.identity.then((identity) => identity.close(), () => {})
  }
}
