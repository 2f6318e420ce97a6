import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** Returns the mails to an address, the newest last, which the server or its mail server has written into a folder. */
export function mailsTo(address: string, folder: string) {
  const isWhole = (name: string) => name.endsWith('.eml')
  const mails = readdirSync(join(folder, 'mail')).filter(isWhole).sort()
    .map((name) => readFileSync(join(folder, 'mail', name), 'utf8'))
  return mails.filter((mail) => mail.includes(`\nTo: ${address}\r\n`)).map((mail) => {
    const body = quotedPrintable(mail)
    return {
      id: headerOf(mail, 'Message-ID'),
      from: headerOf(mail, 'From'),
      subject: headerOf(mail, 'Subject'),
      body,
      links: body.match(/^https?:\/\/\S+/gm) ?? [],
    }
  })
}

/** Returns the newest link for a new password that somebody was sent. It need not be in the last mail. */
export const resetLink = (address: string, folder: string): string =>
  mailsTo(address, folder).findLast(({ subject }) => subject.includes('Restablece'))?.links[0] ?? 'none'

const quotedPrintable = (text: string) =>
  Buffer.from(text.replace(/=\r?\n/g, '').replace(/=([\dA-F]{2})/g, (_, code: string) => String.fromCharCode(parseInt(code, 16))), 'latin1').toString()

function headerOf(mail: string, name: string): string {
  const [, header = ''] = new RegExp(`^${name}: (.*(?:\\r\\n .*)*)`, 'm').exec(mail) ?? []
  return header.replace(/\r\n /g, ' ')
}
