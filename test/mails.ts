import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** The mails to somebody that a server without a mail server has written into its data folder, the newest last. */
export function mailsTo(address: string, folder: string) {
  const isWhole = (name: string) => name.endsWith('.eml')
  const mails = readdirSync(join(folder, 'mail')).filter(isWhole).sort()
    .map((name) => readFileSync(join(folder, 'mail', name), 'utf8'))
  return mails.filter((mail) => mail.includes(`\nTo: ${address}\r\n`)).map((mail) => {
    const body = quotedPrintable(mail)
    const [from, subject] = [headerOf(mail, 'From'), headerOf(mail, 'Subject')]
    return { from, subject, body, links: body.match(/^https?:\/\/\S+/gm) ?? [] }
  })
}

const quotedPrintable = (text: string) =>
  Buffer.from(text.replace(/=\r?\n/g, '').replace(/=([\dA-F]{2})/g, (_, code: string) => String.fromCharCode(parseInt(code, 16))), 'latin1').toString()

function headerOf(mail: string, name: string): string {
  const [, header = ''] = new RegExp(`^${name}: (.*(?:\\r\\n .*)*)`, 'm').exec(mail) ?? []
  return header.replace(/\r\n /g, ' ')
}
