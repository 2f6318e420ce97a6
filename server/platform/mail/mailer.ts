import { setMaxListeners } from 'node:events'
import { mkdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import nodemailer from 'nodemailer'
import addressparser from 'nodemailer/lib/addressparser'
import { ofPerson } from '../limits/concurrency'
import { atWork } from '../limits/work'
import { KeyedSemaphore } from '../semaphore'
import type { Services } from '../services'
import type { Settings } from '../settings'
import { admitMail } from './recipients'

export interface Mail {
  to: string
  /** A letter that is sent again keeps it, and mail programs show such copies as one. */
  id?: string
  /** Says nothing but what Korvana says to everybody: an address that nobody has confirmed gets no other mail. */
  isFixed?: true
  /** The name that stands before the address of the settings, which most readers would not know. */
  sender?: string
  /** When it was written, if it has waited since. */
  date?: Date
  subject: string
  text: string
  html?: string
  /** Pictures that the markup shows by `cid:`. */
  attachments?: { cid: string; filename: string; contentType: string; content: Buffer }[]
}

/** What the mail server, or the way to it, says of a letter. */
export interface Failure extends Error {
  code?: string
  responseCode?: number
  /** All of it was sent, and no answer came: the reader may have it. */
  isUnanswered?: boolean
}

export interface Mailer {
  /** Refuses what this recipient may not get, or not so often. */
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
      // Absence notes do not answer to these.
      const headers = { 'Auto-Submitted': 'auto-generated' }
      await deliver({ ...letter, from, messageId, headers }).catch((error: Failure) => {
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
  // Somebody waits for most mails, and would for minutes if the mail server were silent.
  const timeout = 15_000
  // Many look for spam before they say that they have a letter.
  const waits = { connectionTimeout: timeout, greetingTimeout: timeout, socketTimeout: 4 * timeout }
  const open = () => nodemailer.createTransport({ url: MAIL_URL, ...waits })
  const connections = new KeyedSemaphore(ofPerson.mails)
  // A restart has little time for those on their way. What is cut off is sent again.
  const hurry = new AbortController()
  setMaxListeners(0, hurry.signal)
  closing.addEventListener('abort', () => void setTimeout(() => hurry.abort(), 5000).unref())

  async function send(letter: OutgoingMail): Promise<void> {
    // It is kept, and sent by the next process.
    if (closing.aborted) throw Object.assign(new Error('Korvana se está reiniciando'), { code: 'ECLOSING' })
    let isSent = false
    const transport = open().use('stream', ({ message }, go) => {
      message.processFunc((content) => content.once('end', () => (isSent = true)))
      go()
    })
    await transport.sendMail({ ...letter, signal: hurry.signal }).catch((error: Failure) => {
      throw Object.assign(error, { isUnanswered: isSent && !error.responseCode })
    })
  }

  return {
    deliver: (letter) => connections.run(String(atWork().requester?.name), () => send(letter)),
    isThere: () => open().verify().catch(() => false),
  }
}

/** Without a mail server each mail becomes a file that mail programs open. */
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
