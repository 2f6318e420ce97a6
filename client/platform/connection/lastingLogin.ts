import type { Login } from './serverConnection'

/**
 * Safari deletes what this page has stored once it was not visited for seven days of use, but not the server's cookies.
 * They hold the login too, by halves: this one is in reach of the page (`server/account/lastingLogin.ts`).
 */
const half = () => /(?:^|; )login-half=([^;]+)/.exec(document.cookie)?.[1]

export const isLasting = ({ token }: Login) => token.endsWith(half() ?? ' ')

/** `isOver` says whether they have signed out meanwhile. */
export async function keepLasting(login: Login, isOver: () => boolean): Promise<void> {
  if (isLasting(login)) return
  await fetch('/api/login/keep', { method: 'POST', body: `${login.accountId}.${login.token}` }).catch(console.warn)
  if (isOver() && isLasting(login)) forgetLasting()
}

export function forgetLasting(): void {
  document.cookie = 'login-half=; Path=/; Max-Age=0'
  // Only the server reaches the other half, and takes it away where it finds no whole login.
  void fetch('/api/login/find', { method: 'POST', keepalive: true }).catch(() => {})
}

export async function findLasting(): Promise<Login | undefined> {
  if (!half()) return undefined
  try {
    const answer = await fetch('/api/login/find', { method: 'POST', signal: AbortSignal.timeout(8000) })
    return answer.ok ? ((await answer.json()) as Login | null) ?? undefined : undefined
  } catch (error) {
    console.warn('The login could not be fetched', error)
    return undefined
  }
}
