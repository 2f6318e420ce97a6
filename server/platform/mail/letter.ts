import { properName } from '@/both/people'
import { html } from '../markup'
import type { Brand } from './brand'
import type { Mail } from './mail'

/** The mails that Korvana writes to people, in the name of a trainer's brand. */

export type Letter = Omit<Mail, 'to'>

interface Content {
  /** See `Mail`. */
  isFixed?: true
  subject: string
  greeting: string
  /** Texts as they were typed, with their line breaks. Empty ones are left out. */
  paragraphs: string[]
  button: { label: string; link: string }
  /** The last line. Mails that invite a client to answer have `inTheChat` here. */
  note?: string
}

/** Answers to a mail reach only the operator, not the trainer. */
export const inTheChat = 'Para responder, escribe en el chat.'

export function letter(brand: Brand, content: Content): Letter {
  const { isFixed, subject, greeting, paragraphs, button, note } = content
  const text = [greeting, ...paragraphs, `${button.label}:\n${button.link}`, note, brand.name]
    .filter(Boolean)
    .join('\n\n')
  return { isFixed, sender: brand.name, subject, text, html: frame(brand, content) }
}

const inLines = (text: string) => text.trim().split('\n').map((line, index) => html`${index ? html`<br>` : ''}${line}`)

/** Returns the mail as HTML. Mail programs know tables and inline styles, and little else. */
const frame = (brand: Brand, { subject, greeting, paragraphs, button, note }: Content) => html`<!doctype html>
<html lang="es">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="light">
<title>${subject}</title>
</head>
<body style="margin:0;background:#f8f5f0">
<table role="presentation" width="100%" cellpadding="0" cellspacing="0"
  style="background:#f8f5f0"><tr><td align="center" style="padding:32px 16px">
<table role="presentation" width="100%" cellpadding="0" cellspacing="0"
  style="max-width:520px;background:#ffffff;border-top:8px solid ${brand.background};border-radius:16px;
  font:16px/1.5 system-ui,-apple-system,'Segoe UI',Roboto,Arial,sans-serif;color:#171c21"><tr><td
  style="padding:32px 8%;overflow-wrap:anywhere">
${brand.logo ? html`<img src="${brand.logo}" alt="${brand.name}" height="40"
  style="display:block;height:auto;max-height:60px;max-width:100%;font-size:16px;line-height:20px;font-weight:700">`
  : html`<strong>${brand.name}</strong>`}
<h1 style="margin:32px 0 12px;font-size:26px;line-height:1.2">${greeting}</h1>
${paragraphs.filter(Boolean).map((paragraph) => html`<p style="margin:0 0 12px">${inLines(paragraph)}</p>`)}
<table role="presentation" cellpadding="0" cellspacing="0" style="margin-top:24px"><tr><td
  style="background:${brand.background};border-radius:12px">
<a href="${button.link}"
  style="display:inline-block;padding:14px 24px;color:${brand.text};
  font-weight:600;text-decoration:none">${button.label}</a>
</td></tr></table>
${note && html`<p style="margin:24px 0 0;color:#65605a;font-size:14px">${note}</p>`}
</td></tr></table>
</td></tr></table>
</body>
</html>`.markup

/**
 * Removes what mail programs turn into a link, such as addresses and phone numbers, and signs that change the direction
 * of the text after them. Strangers choose the names that mails contain.
 */
export const unlinked = (name: string) =>
  name.replace(/:\/\/|@|[.。．｡](?=\p{L}{2})|\d(?:\P{L}{0,2}\d){8,}|[\u202a-\u202e\u2066-\u2069]/gu, ' ')

/** Returns a person's name for a mail. */
export const proper = (name: string) => properName(unlinked(name))
