import { withStorage } from '../device/storage'
import { Cache } from './cache'
import { Connection, type Login } from './connection'
import { leftCalls, outbox } from './outbox'
import { openSocket } from './page'

/**
 * Who signs out has gone at once, whatever the connection does. The server hears of it on a connection of its own, when
 * there is one, and also from a later page. What was still to be sent goes out before: on a shared device nobody else
 * may send it, and its owner may never be back.
 */

const key = 'korvana-left-logins'

/** Without storage the server hears of them only from the page that has been left. */
const leftLogins = (): Login[] =>
  withStorage((storage) => JSON.parse(storage.getItem(key) ?? '[]') as Login[]) ?? []

const keepLeft = (logins: Login[]): void => withStorage((storage) =>
  (logins.length ? storage.setItem(key, JSON.stringify(logins)) : storage.removeItem(key)))

export function leaveLogin(login: Login): void {
  keepLeft([...leftLogins(), login])
  void endLogin(login)
}

export const endLeftLogins = (): void => leftLogins().forEach((login) => void endLogin(login))

async function endLogin(left: Login): Promise<void> {
  let login: Login | undefined = left
  const connection = new Connection({
    open: openSocket, cache: new Cache(), login: () => login, loginEnded: () => (login = undefined),
  })
  try {
    for (const call of await leftCalls(left.accountId)) {
      const { accountId, sentAt, seed } = call
      const sent = (at: number) => outbox.sent({ ...call, sentAt: at })
      // What is refused stays, and its owner is told on coming back.
      await connection.call(call.name, call.args, seed, { accountId, sentAt, isLeft: true, sent })
        .then(() => outbox.ended(seed, false), () => {})
    }
    await connection.call('logout', [])
    keepLeft(leftLogins().filter(({ token }) => token !== left.token))
  } catch {
    // The next page tries again.
  } finally {
    connection.stop()
  }
}
