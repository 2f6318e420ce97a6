import { withStorage } from '../device/storage'
import { Cache } from './cache'
import { leftCalls, outbox } from './outbox'
import { openSocket } from './page'
import { type Login, ServerConnection } from './serverConnection'

/**
 * Ends logins on the server after a sign-out. The page itself signs out at once, with or without a connection. The
 * server is notified on a separate connection, perhaps by a later page. Calls that are still to be sent go first: on a
 * shared device nobody else may send them, and their owner may never come back.
 */

const key = 'korvana-left-logins'

/** The hash of a login is enough to end it, and nobody can sign in with it. */
interface Ended {
  accountId: string
  hash: string
}
type Left = Login | Ended

/** Returns the stored logins. Without storage they are lost with the page, which then has to end them itself. */
const leftLogins = (): Left[] =>
  withStorage((storage) => JSON.parse(storage.getItem(key) ?? '[]') as Left[]) ?? []

const keepLeft = (logins: Left[]): void => withStorage((storage) =>
  (logins.length ? storage.setItem(key, JSON.stringify(logins)) : storage.removeItem(key)))

/** Replaces a login in the storage by its hash, or removes it. */
function replaceLeft(left: Left, next?: Ended): void {
  const [others, text] = [leftLogins(), JSON.stringify(left)]
  keepLeft(others.flatMap((each) => (JSON.stringify(each) === text ? next ?? [] : each)))
}

async function endedOf({ accountId, token }: Login): Promise<Ended> {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(token))
  const text = btoa(String.fromCharCode(...new Uint8Array(hash)))
  return { accountId, hash: text.replaceAll('+', '-').replaceAll('/', '_').replace('=', '') }
}

export function leaveLogin(login: Login): void {
  keepLeft([...leftLogins(), login])
  void endLogin(login)
}

export const endLeftLogins = (): void => leftLogins().forEach((login) => void endLogin(login))

async function endLogin(given: Left): Promise<void> {
  let left = given
  const calls = await leftCalls(left.accountId)
  // Only calls that are still to be sent need the login itself. Without HTTPS, browsers have no hash function.
  if ('token' in left && !calls.length && isSecureContext) {
    const ended = await endedOf(left)
    replaceLeft(left, ended)
    left = ended
  }
  let login = 'token' in left ? left : undefined
  const connection = new ServerConnection({
    open: openSocket, cache: new Cache(), login: () => login, loginEnded: () => (login = undefined),
  })
  try {
    for (const call of login ? calls : []) {
      const { accountId, sentAt, seed } = call
      const sent = (at: number) => outbox.sent({ ...call, sentAt: at })
      // A refused call stays on the device, and its owner is told after the next sign-in.
      await connection.call(call.name, call.args, seed, { accountId, sentAt, isLeft: true, sent })
        .then(() => outbox.ended(seed, false), () => {})
    }
    await ('hash' in left ? connection.call('endLogin', [left.accountId, left.hash]) : connection.call('logout', []))
    replaceLeft(left)
  } catch {
    // The next page tries again.
  } finally {
    connection.stop()
  }
}
