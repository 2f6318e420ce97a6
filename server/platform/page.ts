import { readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { unescape } from 'node:querystring'
import type { Readable } from 'node:stream'
import sirv, { type Options } from 'sirv'
import { hostsOf, isSecretLink, servicesOn } from '@/both/thirdParties'
import { paths } from '@/imports/startup/client/routes'
import { html } from './markup'
import { report } from './report'
import { patternOf, screenLinks } from './screenLinks'
import type { Services } from './services'
import { publicPart, type Settings } from './settings'

/** The preview that messengers and search engines show of a link. */
interface Preview {
  title: string
  description: string
  /** The address of the picture. */
  picture?: string
  /** The preferred address, if several lead to the page. */
  canonical?: string
  /**
   * The subscriptions that the screen begins with. The page contains their documents, since search engines do not
   * connect.
   */
  lists?: { name: string; args: unknown[] }[]
}

/** Returns what a publication gives visitors. */
type ListForVisitors = (name: string, args: unknown[]) => Promise<unknown>

/** Returns a page's preview, or `gone` if its screen would say that it does not exist. */
export type PreviewOf =
  (services: Pick<Services, 'db' | 'settings'>, path: string) => Promise<Preview | 'gone' | undefined>

/** Serves the built files. For all other addresses it sends the page itself, which contains the routes. */
export function servePage(
  folder: string,
  services: Pick<Services, 'db' | 'settings'>,
  previews: readonly PreviewOf[],
  listFor: ListForVisitors,
): (request: IncomingMessage, response: ServerResponse) => void {
  const { settings } = services
  const options: Options = {
    brotli: true,
    gzip: true,
    etag: true,
    setHeaders: (response, path) => {
      if (path.startsWith('/assets/')) response.setHeader('Cache-Control', 'public, max-age=31536000, immutable')
    },
  }
  const files = sirv(folder, options)
  /**
   * Finds files that were built after this process has started: another process, which an update has restarted first,
   * may have sent the page that needs them.
   */
  const newerFiles = sirv(folder, { ...options, dev: true })
  const linksAt = screenLinks(folder)
  const page = readFileSync(join(folder, 'index.html'), 'utf8').replace(
    '</head>',
    () => `${dataAs('platform-settings', publicPart(settings))}</head>`,
  )

  /** Returns the page with the preview for this path, or `undefined` if the path does not exist. */
  async function withPreviewOf(path: string): Promise<string | undefined> {
    if (!screens.some((screen) => screen.test(path))) return undefined
    const found = await Promise.all(previews.map((preview) => preview(services, path)))
    const preview = found.find((one) => one)
    if (!preview) return page
    if (preview === 'gone') return undefined
    const lists = (preview.lists ?? []).map(async ({ name, args }) =>
      [JSON.stringify([name, args]), await listFor(name, args)])
    return withPreview(page, preview, Object.fromEntries(await Promise.all(lists)) as object)
  }

  async function sendPage({ headers }: IncomingMessage, response: ServerResponse, path: string): Promise<void> {
    const found = await withPreviewOf(path).catch((error: unknown) => {
      report('Vista previa', error)
      return page
    })
    const whole = (found ?? page).replace('</head>', () => `${linksAt(path)}</head>`)
    const shown = hasOpening(path, headers.cookie) ? whole.replace('class="opening" hidden', 'class="opening"') : whole
    response.writeHead(found ? 200 : 404, {
      ...pageHeaders(path, settings),
      'Content-Type': 'text/html; charset=utf-8',
      'Cache-Control': 'no-cache',
    }).end(shown)
  }

  return (request, response) => {
    response.setHeader('X-Content-Type-Options', 'nosniff')
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      response.writeHead(405).end()
      return
    }
    const path = request.url?.split(/[?#]/)[0] ?? '/'
    // Browsers resolve `..` themselves. A cache may do so too, and would store this answer for another file.
    if (/\/(\.|%2e){1,2}\//i.test(path)) return void response.writeHead(404).end()
    if (namesIndex(path)) return void sendPage(request, response, path)
    // No file is so large that somebody needs a part of it, and an invalid range would crash the server.
    delete request.headers.range
    // A file that was deleted since the start would crash it too, and after a lost connection the file would stay open.
    response.on('pipe', (file: Readable) => {
      file.once('error', () => response.destroy())
      response.once('close', () => file.destroy())
    })
    files(request, response, () => {
      // The address of a page may contain a dot too, as in the links of mails.
      const isFile = /\.\w+$/.test(path) && !isSecretLink(path) && !request.headers.accept?.includes('text/html')
      if (!isFile) return void sendPage(request, response, path)
      // Pages request the icon of their brand, which need not exist.
      newerFiles(request, response, () => void response.writeHead(path.startsWith('/favicon_') ? 204 : 404).end())
    })
  }
}

/** The patterns of all routes. */
const screens = Object.values(paths).filter((path) => !path.includes('*')).map(patternOf)

/**
 * True if the page begins with a skeleton screen: the bars and cards of a main screen, until its files have arrived on
 * a slow connection. The login's cookie shows that somebody is signed in.
 */
const hasOpening = (path: string, cookies = '') =>
  /^\/(home-profesional|clientes|pagos|dashboard-cliente(-pasado)?)?\/?$/i.test(path) && cookies.includes('login-half=')

/** Returns data as an element that the page reads. */
const dataAs = (id: string, data: object) =>
  `<script type="application/json" id="${id}">${JSON.stringify(data).replaceAll('<', '\\u003c')}</script>`

/** Returns the page with this preview in place of Korvana's own. */
function withPreview(page: string, { title, description, picture, canonical }: Preview, lists: object): string {
  const tags = html`<title>${title}</title>
    <meta name="description" content="${description}">
    <meta property="og:type" content="website">
    <meta property="og:title" content="${title}">
    <meta property="og:description" content="${description}">
    ${picture && html`<meta property="og:image" content="${picture}">`}
    ${canonical && html`<link rel="canonical" href="${canonical}">`}
  `
  return page
    .replace(/<title>[^<]*<\/title>|<meta name="description"[^>]*>/g, '')
    .replace('</head>', () => `${tags.markup}${dataAs('lists', lists)}</head>`)
}

/** True for all spellings of the page's own file. Sent as a file, the page would lack its settings and its policy. */
const namesIndex = (path: string) => /^\/*(index(\.html)?(\.br|\.gz)?\/*)?$/.test(unescape(path))

/** Allows pages to load only from Korvana, and from the outside services that each is meant to use. */
function pageHeaders(path: string, settings: Settings): Record<string, string> {
  const services = servicesOn(path, settings)
  const standIn = services.includes('cardPayment') && settings.STRIPE_ADDRESS ? [settings.STRIPE_ADDRESS] : []
  const policy: Record<string, string[]> = {
    'default-src': ["'self'"],
    'script-src': ["'self'", ...standIn],
    // Widgets set their position with style attributes.
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", 'data:', 'blob:', 'https://img.youtube.com', 'https://i.ytimg.com'],
    'media-src': ["'self'", 'blob:'],
    'connect-src': ["'self'", settings.ROOT_URL.replace(/^http/, 'ws'), ...standIn],
    // The icons are a font inside their style sheet.
    'font-src': ["'self'", 'data:'],
    'frame-src': ['https://www.youtube.com', 'https://www.youtube-nocookie.com'],
    'frame-ancestors': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'self'"],
    'object-src': ["'none'"],
  }
  return {
    'Content-Security-Policy': Object.entries(policy)
      .map(([name, sources]) => [name, ...sources, ...hostsOf(services, name)].join(' '))
      .join('; '),
    'Referrer-Policy': isSecretLink(path) ? 'no-referrer' : 'strict-origin-when-cross-origin',
  }
}
