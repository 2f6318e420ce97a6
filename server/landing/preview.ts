import { unescape } from 'node:querystring'
import { firstLanding } from '@/both/landing/record'
import { subdomainOf } from '@/both/rules'
import { text } from '@/server/platform/arguments'
import type { PreviewOf } from '@/server/platform/page'
import { photosOf } from './photos'
import { addressOfPage } from './sitemap'

/** Links that trainers share: to their public page, and to the sign-up for what they sell. */
const shared = /^\/(?:([^/]+)\/landing|checkout-form\/([^/]+))\/?$/i

/** Publications to which the public page subscribes. */
const lists = [
  'exposedProfessionalBySubdomain', 'profesionalExposedLanding', 'profLogoBySubdomain', 'transformationImg',
]

/** Returns the preview of these links, which shows the studio as the public page does. */
export const preview: PreviewOf = async ({ db, settings }, path) => {
  const [, onPage, onSignUp] = shared.exec(path) ?? []
  const subdomain = text(100).safeParse(subdomainOf(unescape(onPage ?? onSignUp ?? ''))).data
  const trainer = subdomain && (await db.professionals.findOne(
    { 'personalData.subdomain': subdomain },
    ['personalData.business', 'personalData.images', 'landingInfo'],
  ))
  if (!trainer) return onPage ? 'gone' : undefined
  const { business = '', images } = trainer.personalData ?? {}
  const { h1, h2, h3 } = trainer.landingInfo ?? firstLanding(business)
  const title = joined(h1.includes(business) ? [h1] : [h1, business])
  const picture = photosOf(trainer.landingInfo)[0] ?? images?.logoId
  return title
    ? {
        title,
        description: joined([h2, h3]),
        picture: picture && `${settings.ROOT_URL}/files/Images/${picture}`,
        canonical: onPage && addressOfPage(settings, subdomain),
        lists: onPage ? lists.map((name) => ({ name, args: [subdomain] })) : [],
      }
    : undefined
}

const joined = (texts: string[]) => texts.map((text) => text.trim()).filter(Boolean).join(' · ')
