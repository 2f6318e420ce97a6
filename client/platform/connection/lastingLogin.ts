import type { Login } from './serverConnection'

/**
 * Safari deletes a site's storage after seven days of use without a visit, but not the cookies that its server has set.
 * So the login is stored in two cookies too, half in each. The page can read only this one
 * (`server/account/lastingLogin.ts`).
 */
const half = () => /(?:^|; )login-half=([^;]+)/.exec(document.cookie)?.[1]

export const isLasting = ({ token }: Login) => token.endsWith(half() ?? ' ')

/** `isOver` tells whether the person has signed out meanwhile. */
export async function keepLasting(login: Login, isOver: () => boolean): Promise<void> {
  if (isLasting(login)) return
  await fetch('/api/login/keep', { method: 'POST', body: `${login.accountId}.${login.token}` }).catch(console.warn)
  if (isOver() && isLasting(login)) forgetLasting()
}

export function forgetLasting(): void {
  document.cookie = 'login-half=; Path=/; Max-Age=0'
  // The page cannot delete the other half. The server does, when it finds the login incomplete.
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
