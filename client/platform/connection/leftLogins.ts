import { withStorage } from '../device/storage'
import { Cache } from './cache'
import { leftCalls, outbox } from './outbox'
import { openSocket } from './page'
import { type Login, ServerConnection } from './serverConnection'

/**
 * Who signs out has gone at once, whatever the connection does. The server hears of it on a connection of its own, when
 * there is one, and also from a later page. What was still to be sent goes out before: on a shared device nobody else
 * may send it, and its owner may never be back.
 */

const key = 'korvana-left-logins'

/** The server knows a login by its hash. That is enough to end it, and nobody can sign in with it. */
interface Ended {
  accountId: string
  hash: string
}
type Left = Login | Ended

/** Without storage the server hears of them only from the page that has been left. */
const leftLogins = (): Left[] =>
  withStorage((storage) => JSON.parse(storage.getItem(key) ?? '[]') as Left[]) ?? []

const keepLeft = (logins: Left[]): void => withStorage((storage) =>
  (logins.length ? storage.setItem(key, JSON.stringify(logins)) : storage.removeItem(key)))

/** Puts what is left of a login in its place, if anything is. */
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
  // Only what waits to go out still needs the login itself. Without https browsers work out no hash.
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
      // What is refused stays, and its owner is told on coming back.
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
