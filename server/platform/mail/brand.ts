import { brandAddress } from '@/both/brandAddress'
import { teamOf } from '@/both/people'
import { readableText } from '@/both/readable'
import type { Services } from '../services'
import { unlinked } from './letter'

/** In whose name a mail is written. */
export interface Brand {
  name: string
  /** How links begin for the team's clients and collaborators. */
  address: string
  /** By which a page that is open to all wears the brand. */
  subdomain?: string
  /** The address of a picture. Without one a mail begins with the name. */
  logo?: string
  background: string
  text: string
}

/** The brand of a team, by the id of its owner; Korvana's own wherever the owner has not chosen. */
export async function brandOfTeam(
  { db, settings }: Pick<Services, 'db' | 'settings'>,
  teamId?: string,
): Promise<Brand> {
  const owner = teamId === undefined ? undefined : await db.professionals.get(teamId)
  const { business, subdomain, colorBackground, colorText, images } = owner?.personalData ?? {}
  const isColour = (colour = '') => /^#[\da-f]{6}$/i.test(colour)
  const [background, text] = isColour(colorBackground) ? [colorBackground!, colorText] : ['#0b5c46', '#e6ff85']
  // Their first one may still be on its way.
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

/** How a link names its reader. Spam filters take `email=` for phishing; pages know it too, from older mails. */
export const addressed = (email: string): string => `para=${encodeURIComponent(email)}`

/** Where a client signs in: in his trainer's colours, and with his address filled in. */
export const clientLogin = ({ address, subdomain = '' }: Brand, email: string): string =>
  `${address}/login-clientes?subdomain=${encodeURIComponent(subdomain)}&${addressed(email)}`

/** The brand that the owner of an account works or trains with. */
export async function brandOfAccount(services: Pick<Services, 'db' | 'settings'>, userId: string): Promise<Brand> {
  const trainer = await services.db.professionals.findOne({ userId })
  if (trainer) return brandOfTeam(services, teamOf(trainer))
  const client = await services.db.clients.findOne({ userId })
  return brandOfTeam(services, client?.subscriptionData.professionalId)
}
