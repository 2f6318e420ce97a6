import { setMaxListeners } from 'node:events'
import { mkdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import nodemailer from 'nodemailer'
import addressparser from 'nodemailer/lib/addressparser'
import { resumeAfter } from '../limits/work'
import type { Services } from '../services'
import type { Settings } from '../settings'
import type { Mail } from './mail'
import { admitMail } from './recipients'

/** An error of the mail server, or of the connection to it. */
export interface Failure extends Error {
  code?: string
  responseCode?: number
  /** True if the whole mail was sent and not confirmed, so the reader may have it. */
  isUnanswered?: boolean
}

export interface Mailer {
  /** Sends a mail. Throws a refusal if the recipient may not get it, or not so often. */
  send(mail: Mail): Promise<void>
  isServerThere: () => Promise<boolean>
}

type OutgoingMail =
  & Omit<Mail, 'id' | 'sender' | 'isFixed'>
  & { from: string | { name: string; address: string }; messageId?: string; headers: Record<string, string> }

export function openMailer(settings: Settings, services: Pick<Services, 'db' | 'limits' | 'closing'>): Mailer {
  const [own] = addressparser(settings.MAIL_FROM, { flatten: true })
  const { deliver, isThere } = settings.MAIL_URL ? byServer(settings, services.closing) : asFiles(settings)
  return {
    isServerThere: isThere,
    async send(mail) {
      const takeBack = await admitMail(services, mail)
      const { id, sender, isFixed: _, ...letter } = mail
      const from = sender && own ? { name: sender, address: own.address } : settings.MAIL_FROM
      const messageId = id && own && `<${id}@${own.address.split('@').pop()}>`
      // Prevents automatic answers, such as absence notes.
      const headers = { 'Auto-Submitted': 'auto-generated' }
      await resumeAfter(() => deliver({ ...letter, from, messageId, headers })).catch((error: Failure) => {
        if (!error.isUnanswered) takeBack()
        throw error
      })
    },
  }
}

interface Delivery {
  deliver(letter: OutgoingMail): Promise<unknown>
  isThere(): Promise<boolean>
}

function byServer({ MAIL_URL }: Settings, closing: AbortSignal): Delivery {
  // Milliseconds. Some servers look up a name before they greet, and many check for spam before they confirm a mail.
  const patience = 90_000
  // Connecting may have a shorter limit: somebody who waits for a mail would wait for minutes if the server were away.
  const open = (toConnect = patience) => nodemailer.createTransport({
    url: MAIL_URL, connectionTimeout: toConnect, greetingTimeout: toConnect, socketTimeout: patience,
  })
  // Aborts mails five seconds after Korvana begins to close, since a restart has little time. They are sent again.
  const hurry = new AbortController()
  setMaxListeners(0, hurry.signal)
  const isClosing = new Promise<false>((resolve) => closing.addEventListener('abort', () => {
    resolve(false)
    setTimeout(() => hurry.abort(), 5000).unref()
  }))

  return {
    async deliver(letter) {
      let isSent = false
      const transport = open(letter.messageId ? patience : 30_000).use('stream', ({ message }, go) => {
        message.processFunc((content) => content.once('end', () => (isSent = true)))
        go()
      })
      await transport.sendMail({ ...letter, signal: hurry.signal }).catch((error: Failure) => {
        throw Object.assign(error, { isUnanswered: isSent && !error.responseCode })
      })
    },
    // `verify` cannot be aborted, so the wait ends when Korvana closes.
    isThere: () => Promise.race([open().verify().catch(() => false), isClosing]),
  }
}

/** Without a mail server, writes each mail to a file that mail programs open. */
function asFiles({ DATA_DIR }: Settings): Delivery {
  const folder = join(DATA_DIR, 'mail')
  const composer = nodemailer.createTransport({ streamTransport: true, buffer: true })
  let count = 0
  return {
    async deliver(letter) {
      const { message } = await composer.sendMail(letter)
      await mkdir(folder, { recursive: true })
      const file = join(folder, `${Date.now()}-${process.pid}-${count++}.eml`)
      await writeFile(`${file}.part`, message)
      await rename(`${file}.part`, file)
    },
    isThere: () => Promise.resolve(true),
  }
}
