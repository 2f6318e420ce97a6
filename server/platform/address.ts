import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import { isIPv6 } from 'node:net'
import type { Settings } from './settings'

/**
 * Where a request comes from, as limits count it. Each of our proxies adds whom it has heard to `X-Forwarded-For`;
 * what stands before those entries is the caller's own word.
 */
export function addressOf({ headers, socket }: IncomingMessage, proxies: number): string {
  const forwarded = String(headers['x-forwarded-for'] ?? '').split(',').map((entry) => entry.trim()).filter(Boolean)
  const way = [...forwarded, socket.remoteAddress ?? '']
  return network(way[Math.max(way.length - 1 - proxies, 0)] ?? '')
}

/**
 * Some proxies add the port. Of IPv6, anybody can have all addresses that begin with the same three groups. Where homes
 * or phones share them, there are fewer of our people among them than in a gym, which has one address as well.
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

/** Another site's page must not speak for whoever is signed in here. */
export function isOwnPage({ origin, host }: IncomingHttpHeaders, { ROOT_URL }: Pick<Settings, 'ROOT_URL'>): boolean {
  // Browsers say "null" for pages that come from nowhere.
  return !origin || origin === new URL(ROOT_URL).origin || origin.replace(/^https?:\/\//, '') === host
}

/** Tells the operator once if people seem to come by a proxy that the settings do not name. */
export function proxyNotice(proxies: number): (request: Pick<IncomingMessage, 'headers'>) => void {
  let isTold = proxies > 0
  return ({ headers }) => {
    if (isTold || !headers['x-forwarded-for']) return
    isTold = true
    console.warn('TRUST_PROXY: si hay un proxy delante, indícalo; sin él, todos comparten los límites de una sola IP.')
  }
}
