import { id, optional } from '@/server/platform/arguments'
import { brandOfTeam } from '@/server/platform/mail/brand'
import type { Routes } from '@/server/platform/routes'
import { drawAppIcon, signSize } from './appIcon'

/** Serves what a phone's home screen shows of the app: the studio's name, and Korvana's logo in its colours. */

/** Returns the id of the studio's owner. Without one, the app has Korvana's own name and colours. */
const studioOf = ({ searchParams }: URL) => optional(id).parse(searchParams.get('studio'))

const headers = { 'Cache-Control': 'max-age=3600' }

export const homeScreenRoutes: Routes = {
  'GET /api/home-screen/manifest': async (context, { url }) => {
    const { name, background } = await brandOfTeam(context, studioOf(url))
    const icon = { src: `icon${url.search}`, sizes: `${signSize}x${signSize}`, type: 'image/png' }
    const json = {
      name,
      id: '/',
      start_url: '/',
      scope: '/',
      display: 'standalone',
      lang: 'es',
      background_color: background,
      theme_color: background,
      icons: ['any', 'maskable'].map((purpose) => ({ ...icon, purpose })),
    }
    return { status: 200, json, headers }
  },

  'GET /api/home-screen/icon': async (context, { url }) => {
    const { background, text } = await brandOfTeam(context, studioOf(url))
    const bytes = drawAppIcon(background, text)
    return { status: 200, bytes, headers: { ...headers, 'Content-Type': 'image/png' } }
  },
}
