import { containing, present } from '@/both/platform/selector'
import type { Routes } from '@/server/platform/routes'
import type { Settings } from '@/server/platform/settings'

/** The one by which search engines know a studio's page, however it is spelled. */
export const addressOfPage = ({ ROOT_URL }: Settings, subdomain: string) => `${ROOT_URL}/${subdomain}/landing`

const lines = (texts: string[]) => ({
  status: 200,
  headers: { 'Content-Type': 'text/plain; charset=utf-8' },
  bytes: Buffer.from(texts.map((text) => `${text}\n`).join('')),
})

/** Leads search engines to the studios that sell on their pages. Who only tries Korvana need not be found. */
export const sitemapRoutes: Routes = {
  'GET /robots.txt': ({ settings }) => lines([`Sitemap: ${settings.ROOT_URL}/sitemap.txt`]),

  'GET /sitemap.txt': async ({ db, settings }) => {
    const selling = { 'personalData.subdomain': present, 'landingInfo.pricing': containing({}) }
    const trainers = await db.professionals.find(selling, ['personalData.subdomain'])
    return lines(trainers.map(({ personalData }) => addressOfPage(settings, personalData.subdomain!)))
  },
}
