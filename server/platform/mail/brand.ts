import { brandAddress } from '@/both/brandAddress'
import { teamOf } from '@/both/people'
import { readableText } from '@/both/readable'
import type { Services } from '../services'
import { unlinked } from './letter'

/** The brand in whose name a mail is written. */
export interface Brand {
  name: string
  /** The beginning of links for the team's clients and collaborators. */
  address: string
  /** The parameter with which public pages show the brand. */
  subdomain?: string
  /** The address of the logo. Without one, a mail begins with the name. */
  logo?: string
  background: string
  text: string
}

/** Returns a team's brand, by the id of its owner. What the owner has not chosen is Korvana's own. */
export async function brandOfTeam(
  { db, settings }: Pick<Services, 'db' | 'settings'>,
  teamId?: string,
): Promise<Brand> {
  const owner = teamId === undefined ? undefined : await db.professionals.get(teamId)
  const { business, subdomain, colorBackground, colorText, images } = owner?.personalData ?? {}
  const isColour = (colour = '') => /^#[\da-f]{6}$/i.test(colour)
  const [background, text] = isColour(colorBackground) ? [colorBackground!, colorText] : ['#0b5c46', '#e6ff85']
  // The first logo of a team may still be uploading.
  const hasLogo = images?.logoId && (await db.Images.count({ _id: images.logoId })) > 0
  const logoId = hasLogo ? images.logoId : settings.LOGO_DEFAULT_ID
  return {
    name: unlinked(business ?? '').trim() || 'Korvana',
    address: brandAddress(settings, owner) ?? settings.ROOT_URL,
    subdomain,
    logo: logoId && `${settings.ROOT_URL}/files/Images/${logoId}`,
    background,
    text: readableText(background, isColour(text) ? text! : '#ffffff'),
  }
}

/** Returns the parameter for a link's reader. Spam filters take `email=` for phishing, and only older mails have it. */
export const addressed = (email: string): string => `para=${encodeURIComponent(email)}`

/** Returns the page where a client signs in, in the trainer's colours and with the address filled in. */
export const clientLogin = ({ address, subdomain = '' }: Brand, email: string): string =>
  `${address}/login-clientes?subdomain=${encodeURIComponent(subdomain)}&${addressed(email)}`

/** Returns the brand that the owner of an account works or trains with. */
export async function brandOfAccount(services: Pick<Services, 'db' | 'settings'>, userId: string): Promise<Brand> {
  const trainer = await services.db.professionals.findOne({ userId })
  if (trainer) return brandOfTeam(services, teamOf(trainer))
  const client = await services.db.clients.findOne({ userId })
  return brandOfTeam(services, client?.subscriptionData.professionalId)
}
