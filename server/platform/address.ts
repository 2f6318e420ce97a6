import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import { isIPv6 } from 'node:net'
import type { Settings } from './settings'

/**
 * Returns the address that a request's limits are counted by. Each of our proxies appends the address of its client to
 * `X-Forwarded-For`. Entries before those come from the caller, who may have made them up.
 */
export function addressOf({ headers, socket }: IncomingMessage, proxies: number): string {
  const forwarded = String(headers['x-forwarded-for'] ?? '').split(',').map((entry) => entry.trim()).filter(Boolean)
  const way = [...forwarded, socket.remoteAddress ?? '']
  return network(way[Math.max(way.length - 1 - proxies, 0)] ?? '')
}

/**
 * Removes the port that some proxies add. Shortens IPv6 addresses to three groups, since anybody can use all that begin
 * with the same ones. Several homes or phones may share these, but they are fewer of our people than there are in a
 * gym, which has one address too.
 */
function network(entry: string): string {
  const [, version4] = /^(?:::ffff:)?(\d+\.\d+\.\d+\.\d+)(?::\d+)?$/i.exec(entry) ?? []
  if (version4) return version4
  const address = /^\[(.+)\]/.exec(entry)?.[1] ?? entry
  if (!isIPv6(address)) return address
  const [head = [], tail = []] = address.split('::').map((half) => half.split(':').filter(Boolean))
  const groups = [...head, ...Array<string>(8 - head.length - tail.length).fill('0'), ...tail]
  return groups.slice(0, 3).map((group) => parseInt(group, 16).toString(16)).join(':')
}

/** False if a page of another site has sent the request, which must not act for the person who is signed in here. */
export function isOwnPage({ origin, host }: IncomingHttpHeaders, { ROOT_URL }: Pick<Settings, 'ROOT_URL'>): boolean {
  // Browsers send "null" for pages without an origin.
  return !origin || origin === new URL(ROOT_URL).origin || origin.replace(/^https?:\/\//, '') === host
}

/** Returns a function that tells the operator once if requests come through a proxy that the settings do not name. */
export function proxyNotice(proxies: number): (request: Pick<IncomingMessage, 'headers'>) => void {
  let isTold = proxies > 0
  return ({ headers }) => {
    if (isTold || !headers['x-forwarded-for']) return
    isTold = true
    console.warn('TRUST_PROXY: si hay un proxy delante, indícalo; sin él, todos comparten los límites de una sola IP.')
  }
}
