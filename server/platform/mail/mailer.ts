import { mkdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import nodemailer from 'nodemailer'
import addressparser from 'nodemailer/lib/addressparser'
import type { Instant } from '@/collections/types'
import { ofPerson } from '../limits/concurrency'
import { atWork } from '../limits/work'
import { KeyedSemaphore } from '../semaphore'
import type { Services } from '../services'
import type { Settings } from '../settings'
import { admitMail } from './recipients'

export interface Mail {
  to: string
  /** Says nothing but what Korvana says to everybody: an address that nobody has confirmed gets no other mail. */
  isFixed?: true
  /** The name that stands before the address of the settings, which most readers would not know. */
  sender?: string
  /** When it was written, if it has waited since. */
  date?: Instant
  subject: string
  text: string
  html?: string
  /** Pictures that the markup shows by `cid:`. */
  attachments?: { cid: string; filename: string; contentType: string; content: Buffer }[]
}

export interface Mailer {
  /** Refuses what this recipient may not get, or not so often. */
  send(mail: Mail): Promise<void>
  isServerThere: () => Promise<boolean>
}

type OutgoingMail = Omit<Mail, 'sender' | 'isFixed'> & { from: string | { name: string; address: string } }

export function openMailer(settings: Settings, services: Pick<Services, 'db' | 'limits'>): Mailer {
  const [own] = addressparser(settings.MAIL_FROM, { flatten: true })
  const { deliver, isThere } = settings.MAIL_URL ? byServer(settings) : asFiles(settings)
  return {
    isServerThere: isThere,
    async send(mail) {
      const takeBack = await admitMail(services, mail)
      const { sender, isFixed: _, ...letter } = mail
      const from = sender && own ? { name: sender, address: own.address } : settings.MAIL_FROM
      await deliver({ ...letter, from }).catch((error: unknown) => {
        takeBack()
        throw error
      })
    },
  }
}

interface Delivery {
  deliver(letter: OutgoingMail): Promise<unknown>
  isThere(): Promise<boolean>
}

function byServer({ MAIL_URL }: Settings): Delivery {
  // Somebody waits for most mails, and would for minutes if the mail server were silent.
  const timeout = 15_000
  const waits = { connectionTimeout: timeout, greetingTimeout: timeout, socketTimeout: timeout }
  const transport = nodemailer.createTransport({ url: MAIL_URL, ...waits })
  const connections = new KeyedSemaphore(ofPerson.mails)
  return {
    deliver: (letter) => connections.run(String(atWork().requester?.name), () => transport.sendMail(letter)),
    isThere: () => transport.verify().catch(() => false),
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
