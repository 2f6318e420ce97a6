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
import type { Services } from './services'
import { publicPart, type Settings } from './settings'

/** What messengers and search engines show of a link. */
interface Preview {
  title: string
  description: string
  /** Its address. */
  picture?: string
  /** The page's own, where several lead to it. */
  canonical?: string
  /** The lists that the screen opens with. Search engines have no socket to ask for them, so the page brings them. */
  lists?: { name: string; args: unknown[] }[]
}

/** What a list gives a visitor. */
type ListForVisitors = (name: string, args: unknown[]) => Promise<unknown>

/** `gone` is what the screen would say that it does not exist. */
export type PreviewOf =
  (services: Pick<Services, 'db' | 'settings'>, path: string) => Promise<Preview | 'gone' | undefined>

/** Serves the page: its files as they were built, and for every other address the page itself, which has the routes. */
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
  /** A process that an update has restarted before this one gives out a page whose files came after our start. */
  const newerFiles = sirv(folder, { ...options, dev: true })
  const page = readFileSync(join(folder, 'index.html'), 'utf8').replace(
    '</head>',
    () => `${dataAs('platform-settings', publicPart(settings))}</head>`,
  )

  /** Nothing where the address leads nowhere. */
  async function withPreviewOf(path: string): Promise<string | undefined> {
    if (!screens.test(path)) return undefined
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
    const whole = found ?? page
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
    // Browsers take such steps themselves. A cache on the way may too, and would keep this as another file's answer.
    if (/\/(\.|%2e){1,2}\//i.test(path)) return void response.writeHead(404).end()
    if (namesIndex(path)) return void sendPage(request, response, path)
    // Our files are small: nobody needs a part of one, and parts that are none would end the server.
    delete request.headers.range
    // So would a file that has gone since the start; and one whose reader has gone would stay open.
    response.on('pipe', (file: Readable) => {
      file.once('error', () => response.destroy())
      response.once('close', () => file.destroy())
    })
    files(request, response, () => {
      // Addresses of pages may hold a dot too, as the links of mails do.
      const isFile = /\.\w+$/.test(path) && !isSecretLink(path) && !request.headers.accept?.includes('text/html')
      if (!isFile) return void sendPage(request, response, path)
      // Pages look whether their brand has an icon; it need not have one.
      newerFiles(request, response, () => void response.writeHead(path.startsWith('/favicon_') ? 204 : 404).end())
    })
  }
}

/** The addresses that the page's router knows, which takes them in capitals and with a slash at their end too. */
const screens = new RegExp(`^(${
  Object.values(paths)
    .filter((path) => !path.includes('*'))
    .map((path) => path.replace(/\/$/, '').replace(/:\w+/g, '[^/]+'))
    .join('|')
})/?$`, 'i')

/**
 * On a slow connection the bars and cards of the main screens stand before their files are there. What their login
 * leaves with the browser tells that somebody is signed in.
 */
const hasOpening = (path: string, cookies = '') =>
  /^\/(home-profesional|clientes|pagos|dashboard-cliente(-pasado)?)?\/?$/i.test(path) && cookies.includes('login-half=')

/** For the page to read. */
const dataAs = (id: string, data: object) =>
  `<script type="application/json" id="${id}">${JSON.stringify(data).replaceAll('<', '\\u003c')}</script>`

/** The page with this in place of what it says of Korvana. */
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

/** As a file the page would lack its settings and its policy, and a file's name can be spelled in many ways. */
const namesIndex = (path: string) => /^\/*(index(\.html)?(\.br|\.gz)?\/*)?$/.test(unescape(path))

/** Pages load from Korvana alone, but for the outside services that a page is meant to have. */
function pageHeaders(path: string, settings: Settings): Record<string, string> {
  const services = servicesOn(path, settings)
  const standIn = services.includes('cardPayment') && settings.STRIPE_ADDRESS ? [settings.STRIPE_ADDRESS] : []
  const policy: Record<string, string[]> = {
    'default-src': ["'self'"],
    'script-src': ["'self'", ...standIn],
    // Widgets place themselves with style attributes.
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", 'data:', 'blob:', 'https://img.youtube.com', 'https://i.ytimg.com'],
    'media-src': ["'self'", 'blob:'],
    'connect-src': ["'self'", settings.ROOT_URL.replace(/^http/, 'ws'), ...standIn],
    // The icons that the page needs travel within their style sheet.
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
