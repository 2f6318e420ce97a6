import { mkdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import nodemailer from 'nodemailer'
import addressparser from 'nodemailer/lib/addressparser'
import type { Settings } from '../settings'

export interface Mail {
  to: string
  /** The name that stands before the address of the settings, which most readers would not know. */
  sender?: string
  subject: string
  text: string
  html?: string
  /** Pictures that the markup shows by `cid:`. */
  attachments?: { cid: string; filename: string; contentType: string; content: Buffer }[]
}

export interface Mailer {
  send(mail: Mail): Promise<void>
}

/** Sends by the mail server of the settings; without one each mail becomes a file that mail programs open. */
export function openMailer({ MAIL_URL, MAIL_FROM, DATA_DIR }: Settings): Mailer {
  const [own] = addressparser(MAIL_FROM, { flatten: true })
  const signed = ({ sender, ...mail }: Mail) =>
    ({ ...mail, from: sender && own ? { name: sender, address: own.address } : MAIL_FROM })
  if (MAIL_URL) {
    // Somebody waits for most mails, and would for minutes if the mail server were silent.
    const patience = 15_000
    const waits = { connectionTimeout: patience, greetingTimeout: patience, socketTimeout: patience }
    const transport = nodemailer.createTransport({ url: MAIL_URL, ...waits })
    return { send: async (mail) => void (await transport.sendMail(signed(mail))) }
  }
  const folder = join(DATA_DIR, 'mail')
  const composer = nodemailer.createTransport({ streamTransport: true, buffer: true })
  let count = 0
  return {
    async send(mail) {
      const { message } = await composer.sendMail(signed(mail))
      await mkdir(folder, { recursive: true })
      const file = join(folder, `${Date.now()}-${process.pid}-${count++}.eml`)
      await writeFile(`${file}.part`, message)
      await rename(`${file}.part`, file)
    },
  }
}
