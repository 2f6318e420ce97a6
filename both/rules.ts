import { Refusal } from './platform/caller'

/** Rules that forms and the server share. */

/** At least six characters, and no "_". */
export const isPassword = (text: string) => /^[^_]{6,}$/su.test(text)
export const passwordHint = 'Al menos 6 caracteres, sin guion bajo (_)'
export const passwordRule = 'Debe tener al menos 6 caracteres, sin guion bajo (_)'

/** Of an email and of a password: longer ones cannot be typed. */
export const longestEmail = 254
export const longestPassword = 200

export const longestTag = 200

/** Centimetres. Many give it in metres. */
export const isHeight = (typed: string) => Number(typed) >= 50 && Number(typed) <= 260
/** Kilograms. */
export const isWeight = (typed: string) => Number(typed) >= 20 && Number(typed) <= 500

/** Something like an address stands somewhere in the text. */
export const holdsEmail = (text: string) => /.+@.{2,}\..{2,}/.test(text)

const localPart = /(?:[^\s<>()[\]\\.,;:@"]+(?:\.[^\s<>()[\]\\.,;:@"]+)*|"[^"<>\\,;:@\r\n]+")/
const domain = /(?:\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[a-z\d-]+\.)+[a-z]{2,})/
const address = new RegExp(`^${localPart.source}@${domain.source}$`, 'i')

/** The whole text is one bare address: no name around it, and no second address hidden between quotes. */
export const isEmail = (text: string) => address.test(text)

const withoutAccents = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '')

/** A business is called by letters, digits and blanks, since its address on the web is made of its name. */
export const isBusinessName = (text: string) => /^[a-z\d ]+$/i.test(withoutAccents(text))
export const shortestBusinessName = 3
export const subdomainOf = (business: string) => withoutAccents(business).replace(/\s/g, '').toLowerCase()

/** A link that leads to a page of the web, and cannot run anything in ours. */
export const isWebLink = (text: string) => /^https?:\/\/[^\s/?#]\S*$/i.test(text)

export const webLinkRule = 'El enlace debe ser una dirección que empiece por http:// o https://'

/** Refuses any other link; having none is fine. */
export function expectWebLink(link: string | false | undefined): void {
  if (link && !isWebLink(link)) throw new Refusal(webLinkRule)
}
