import { containing, present } from '@/both/platform/selector'
import type { Routes } from '@/server/platform/routes'
import type { Settings } from '@/server/platform/settings'

/** Returns the one address of a studio's page for search engines, however the page was opened. */
export const addressOfPage = ({ ROOT_URL }: Settings, subdomain: string) => `${ROOT_URL}/${subdomain}/landing`

const lines = (texts: string[]) => ({
  status: 200,
  headers: { 'Content-Type': 'text/plain; charset=utf-8' },
  bytes: Buffer.from(texts.map((text) => `${text}\n`).join('')),
})

/** Leads search engines to the studios that sell on their page. Trainers who only try Korvana are not listed. */
export const sitemapRoutes: Routes = {
  'GET /robots.txt': ({ settings }) => lines([`Sitemap: ${settings.ROOT_URL}/sitemap.txt`]),

  'GET /sitemap.txt': async ({ db, settings }) => {
    const selling = { 'personalData.subdomain': present, 'landingInfo.pricing': containing({}) }
    const trainers = await db.professionals.find(selling, ['personalData.subdomain'])
    return lines(trainers.map(({ personalData }) => addressOfPage(settings, personalData.subdomain!)))
  },
}
