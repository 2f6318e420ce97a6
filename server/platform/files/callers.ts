import { type Caller, visitor } from '@/both/platform/caller'
import { Identity } from '../connection/identity'
import type { SecretKey } from '../secretKey'
import type { Services } from '../services'

/**
 * A browser fetches pictures without the login, so the page keeps a key for files as a cookie. It says which login it
 * stands for, and ends with that.
 */

const day = 24 * 60 * 60
const lastsDays = 30
const purpose = 'files'

export interface FileKey {
  key: string
  /** How long the key holds. */
  seconds: number
}

/** Keys of one day are the same, so that what the browser has fetched with one stays good for the next. */
export function fileKey(secretKey: SecretKey, accountId: string, login: string): FileKey {
  const now = Math.floor(Date.now() / 1000)
  const end = (Math.floor(now / day) + lastsDays) * day
  const text = `${accountId}.${login}.${end}`
  return { key: `${text}.${secretKey.sign(purpose, text)}`, seconds: end - now }
}

const passLasts = 5 * 60
const passPurpose = (path: string) => `${purpose} ${path}`

/** A phone's own browser lacks the cookie. Its link has a key too, which holds for this one address and for minutes. */
export function passFor(secretKey: SecretKey, accountId: string, login: string, path: string): string {
  const text = `${accountId}.${login}.${Math.floor(Date.now() / 1000) + passLasts}`
  return `${text}.${secretKey.sign(passPurpose(path), text)}`
}

/** Those who fetch and upload files, with the rights that they have now. */
export class FileCallers {
  private readonly known = new Map<string, { identity: Promise<Identity>; idle: NodeJS.Timeout }>()

  constructor(private readonly services: Services) {}

  /** The tabs of a browser may be of different people: each account has a cookie, and all of them come along. */
  callersOf(cookies: string | null | undefined): Promise<Caller[]> {
    const keys = [...(cookies ?? '').matchAll(/(?:^|; )files[\w-]*=([^;]+)/g)].map(([, key = '']) => key)
    // Each is asked about the file: nobody gains by sending the same key a hundred times.
    return Promise.all([...new Set(keys)].map((key) => this.holderOf(key, purpose)))
  }

  /** For whom the pass in this link was made. */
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

  /** A page fetches many pictures at once: who it is, is looked up once and followed for a while. */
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
