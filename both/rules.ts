import { Refusal } from './platform/caller'

/** Rules that forms and the server share. */

/** True for at least six characters without a "_". */
export const isPassword = (text: string) => /^[^_]{6,}$/su.test(text)
export const passwordHint = 'Al menos 6 caracteres, sin guion bajo (_)'
export const passwordRule = 'Debe tener al menos 6 caracteres, sin guion bajo (_)'

/** Characters of an email and of a password. Longer ones cannot be typed. */
export const longestEmail = 254
export const longestPassword = 200

export const longestTag = 200

/** True for a height in centimetres. Many people give it in metres. */
export const isHeight = (typed: string) => Number(typed) >= 50 && Number(typed) <= 260
/** True for a weight in kilograms. */
export const isWeight = (typed: string) => Number(typed) >= 20 && Number(typed) <= 500

/** True if the text contains something like an email address. */
export const holdsEmail = (text: string) => /.+@.{2,}\..{2,}/.test(text)

const localPart = /(?:[^\s<>()[\]\\.,;:@"]+(?:\.[^\s<>()[\]\\.,;:@"]+)*|"[^"<>\\,;:@\r\n]+")/
const domain = /(?:\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[a-z\d-]+\.)+[a-z]{2,})/
const address = new RegExp(`^${localPart.source}@${domain.source}$`, 'i')

/** True if the whole text is one email address, without a name around it or a second address hidden in quotes. */
export const isEmail = (text: string) => address.test(text)

const withoutAccents = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '')

/** True for letters, digits and spaces only, since the web address of a business is made of its name. */
export const isBusinessName = (text: string) => /^[a-z\d ]+$/i.test(withoutAccents(text))
export const shortestBusinessName = 3
export const subdomainOf = (business: string) => withoutAccents(business).replace(/\s/g, '').toLowerCase()

/** True for a link to a web page, which cannot run code in ours. */
export const isWebLink = (text: string) => /^https?:\/\/[^\s/?#]\S*$/i.test(text)

export const webLinkRule = 'El enlace debe ser una dirección que empiece por http:// o https://'

/** Refuses a link that does not lead to a web page. A missing one is fine. */
export function expectWebLink(link: string | false | undefined): void {
  if (link && !isWebLink(link)) throw new Refusal(webLinkRule)
}
