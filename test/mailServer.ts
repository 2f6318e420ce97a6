import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { randomOf } from './random'

/**
 * Chooses the answer to a command, to a whole mail, or to a new connection that has said nothing yet. Without an answer
 * the connection is closed.
 */
export type Answering = (said: string, usual: string) => Promise<string | undefined> | string | undefined

const endOfLetter = '\r\n.\r\n'
/** Simultaneous connections. Further ones are refused. */
const mostLines = 10

/** Starts a mail server. It writes its mails into the folder, where `mailsTo` finds them. */
export async function startMailServer(folder: string, manners: Answering = asInTheWorld(), port = 0) {
  const mailbox = join(folder, 'mail')
  mkdirSync(mailbox, { recursive: true })
  /** Ids of mails whose sender was not told that they have arrived. */
  const unconfirmed = new Set<string | undefined>()
  let [lines, letters] = [0, 0]

  function deliver(letter: string, isConfirmed: boolean): void {
    const [, id] = /^Message-ID: (.*)$/m.exec(letter) ?? []
    // Ignores the copy of an unconfirmed mail, because mail programs show both as one. A confirmed mail must not be
    // repeated.
    if (!unconfirmed.delete(id)) {
      writeFileSync(join(mailbox, `${Date.now()}-${1e6 + letters++}.eml`), letter.replace(/^\.\./gm, '.'))
    }
    if (!isConfirmed) unconfirmed.add(id)
  }

  const server = createServer((socket) => {
    let heard = ''
    let end = '\r\n'
    lines++
    socket.on('error', () => {}).on('close', () => lines--)

    async function answer(said: string, usual: string): Promise<void> {
      const given = await manners(said, usual)
      if (end === endOfLetter && !/^[45]/.test(given ?? '')) deliver(said, given !== undefined && !socket.destroyed)
      end = given?.startsWith('354') ? endOfLetter : '\r\n'
      if (!given) socket.destroy()
      else if (/^[24]21/.test(given)) socket.end(`${given}\r\n`)
      else socket.write(`${given}\r\n`)
    }

    void answer('', lines > mostLines ? '421 4.7.0 Too many connections' : '220 mail.example')
    socket.setEncoding('latin1').on('data', (data: string) => {
      heard += data
      if (!heard.endsWith(end)) return
      const said = heard
      heard = ''
      void answer(said, said === 'DATA\r\n' ? '354 Go on' : said === 'QUIT\r\n' ? '221 Bye' : '250 Fine')
    })
  })
  await once(server.listen(port, '127.0.0.1'), 'listening')
  return {
    url: `smtp://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => void server.close(),
  }
}

const troubles: [at: RegExp, chance: number, answer?: string][] = [
  [/^$/, 0.05, '421 4.3.2 Restarting'],
  [/^RCPT/, 0.1, '451 4.7.1 Greylisted'],
  [/\r\n\.\r\n$/, 0.1],
]

/**
 * Answers as mail servers do in the world: slowly, sometimes with a temporary refusal, and sometimes it closes the
 * connection once it has a mail. `tell` is called each time that this happens.
 */
export function asInTheWorld(tell = () => {}): Answering {
  const luck = randomOf('mail server')
  const known = new Set<string>()
  return async (said, usual) => {
    const drawn = luck()
    await pause(20 * drawn ** 4)
    const trouble = troubles.find(([at, chance]) => at.test(said) && drawn < chance)
    const answer = !trouble || known.has(said) ? usual : trouble[2]
    if (/^[23]/.test(answer ?? '')) return answer
    if (said) known.add(said)
    tell()
    return answer
  }
}
