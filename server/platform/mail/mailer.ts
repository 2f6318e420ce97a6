import { mkdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import nodemailer from 'nodemailer'
import type { Settings } from '../settings'

export interface Mail {
  to: string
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
  if (MAIL_URL) {
    // Somebody waits for most mails, and would for minutes if the mail server were silent.
    const patience = 15_000
    const waits = { connectionTimeout: patience, greetingTimeout: patience, socketTimeout: patience }
    const transport = nodemailer.createTransport({ url: MAIL_URL, ...waits })
    return { send: async (mail) => void (await transport.sendMail({ from: MAIL_FROM, ...mail })) }
  }
  const folder = join(DATA_DIR, 'mail')
  const composer = nodemailer.createTransport({ streamTransport: true, buffer: true })
  let count = 0
  return {
    async send(mail) {
      const { message } = await composer.sendMail({ from: MAIL_FROM, ...mail })
      await mkdir(folder, { recursive: true })
      const file = join(folder, `${Date.now()}-${process.pid}-${count++}.eml`)
      await writeFile(`${file}.part`, message)
      await rename(`${file}.part`, file)
    },
  }
}
