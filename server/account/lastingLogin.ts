import { isOwnPage } from '@/server/platform/address'
import type { ServerStore } from '@/server/platform/database/store'
import { isAlive } from '@/server/platform/logins'
import type { Routes } from '@/server/platform/routes'
import type { Settings } from '@/server/platform/settings'
import { hashToken } from '@/server/platform/tokens'

/**
 * Stores a login in two cookies as well, a half in each. Safari deletes what a page has stored after seven days of use
 * without a visit to its site, but not the cookies that a server has set. No script can read the first cookie. The page
 * itself deletes the second when somebody signs out, even offline, and the first alone signs nobody in.
 */

/** Seconds. Browsers keep no cookie for longer. The login ends earlier, unless it is used. */
const longest = 400 * 24 * 60 * 60
const secondHalf = 20
/** Characters of an account's id, a dot and a token. */
const longestLogin = 165

/** Returns the account and the token in the text, if this login is still valid. */
async function loginIn(db: ServerStore, text: string) {
  const [, accountId, token] = /^([\w-]{1,64})\.([\w-]{1,100})$/.exec(text) ?? []
  if (!accountId || !token) return undefined
  const account = await db.accounts.get(accountId)
  const isGood = account?.logins.some((login) => login.hash === hashToken(token) && isAlive(login))
  return isGood ? { accountId, token } : undefined
}

/** Returns the headers that set the cookies. An empty text deletes them. */
function cookiesWith(text: string, { ROOT_URL }: Settings): Record<string, string[]> {
  const lasting = `Max-Age=${text ? longest : 0}; SameSite=Strict${ROOT_URL.startsWith('https:') ? '; Secure' : ''}`
  return {
    'Set-Cookie': [
      `login=${text.slice(0, -secondHalf)}; Path=/api/login; HttpOnly; ${lasting}`,
      `login-half=${text.slice(-secondHalf)}; Path=/; ${lasting}`,
    ],
  }
}

const cookie = (cookies: string | undefined, name: string) =>
  new RegExp(`(?:^|; )${name}=([^;]*)`).exec(cookies ?? '')?.[1] ?? ''

export const lastingLoginRoutes: Routes = {
  'POST /api/login/keep': async ({ db, settings }, { headers, body }) => {
    if (!isOwnPage(headers, settings)) return { status: 403 }
    const text = body.toString('latin1', 0, longestLogin + 1)
    return { status: 204, headers: await loginIn(db, text) ? cookiesWith(text, settings) : {} }
  },

  /** Returns the login to a page that has lost it. */
  'POST /api/login/find': async ({ db, settings }, { headers }) => {
    if (!isOwnPage(headers, settings)) return { status: 403 }
    const login = await loginIn(db, cookie(headers.cookie, 'login') + cookie(headers.cookie, 'login-half'))
    return login ? { status: 200, json: login } : { status: 200, json: null, headers: cookiesWith('', settings) }
  },
}
