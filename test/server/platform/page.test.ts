import { existsSync, mkdirSync, mkdtempSync, readdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { firstLanding } from '@/both/landing/record'
import { paths } from '@/imports/startup/client/routes'
import type { Server } from '@/server/server'
import { freePort } from '../../freePort'
import { startTestServer, testMember } from '../support'

const page = mkdtempSync(join(tmpdir(), 'korvana-page-'))
let server: Server

beforeAll(async () => {
  mkdirSync(join(page, 'assets'))
  mkdirSync(join(page, 'img'))
  writeFileSync(join(page, 'img/studio.jpg'), 'picture')
  writeFileSync(join(page, 'index.html'), '<head><title>Korvana</title></head><div class="opening" hidden>')
  writeFileSync(join(page, 'assets/kept.js'), 'kept')
  writeFileSync(join(page, 'assets/gone.js'), 'gone')
  writeFileSync(join(page, 'index.html.gz'), gzipSync('<head><title>Korvana</title></head>'))
  server = await startTestServer({ page })
})
afterAll(async () => {
  await server.close()
  rmSync(page, { recursive: true })
})
afterEach(() => void vi.restoreAllMocks())

const get = (path: string, headers = {}) => fetch(server.address + path, { headers })

it('The server sends files and pages, and goes on after requests that it cannot answer', async () => {
  const impossible = await get('/assets/kept.js', { range: 'bytes=3-1' })
  expect([impossible.status, await impossible.text()]).toEqual([200, 'kept'])

  rmSync(join(page, 'assets/gone.js'))
  await expect(get('/assets/gone.js').then((response) => response.text())).rejects.toThrow(/fetch failed|terminated/)

  expect((await get('/assets/never.js')).status).toBe(404)
  // Opening a link must not use it up, since mail servers do so before its reader.
  expect((await get('/restablecer-contraseña/account.secret')).status).toBe(200)
  const screen = await get('/clientes')
  expect(await screen.text()).toContain('id="platform-settings"')
  expect(screen.headers.get('content-security-policy')).toContain("script-src 'self'")
})

it.runIf(existsSync('/proc/self/fd'))('Files are closed when a browser breaks off its request', async () => {
  writeFileSync(join(page, 'assets/long.js'), Buffer.alloc(20_000_000))
  for (let times = 0; times < 40; times++) {
    await new Promise<void>((gone) => {
      const asking = request(`${server.address}/assets/long.js`).on('error', () => {}).on('close', gone)
      if (times % 2) asking.on('response', () => asking.destroy()).end()
      else asking.end(() => asking.destroy())
    })
  }
  const opened = () => readdirSync('/proc/self/fd').flatMap((file) => {
    try {
      return readlinkSync(`/proc/self/fd/${file}`)
    } catch {
      return []
    }
  })
  await expect.poll(() => opened().filter((path) => path.endsWith('long.js'))).toEqual([])
})

it('A picture that the browser has cached is not sent again', async () => {
  const { headers } = await get('/img/studio.jpg')
  const again = await get('/img/studio.jpg', { 'if-none-match': headers.get('etag') })
  expect([again.status, await again.text()]).toEqual([304, ''])
})

it('A process also sends files of a newer build, for pages from a process that was restarted earlier', async () => {
  writeFileSync(join(page, 'assets/newer.js'), 'newer')
  const file = await get('/assets/newer.js')
  expect([file.status, await file.text()]).toEqual([200, 'newer'])
  expect(file.headers.get('cache-control')).toContain('immutable')
})

it('Addresses for which the page has no screen are answered with 404, in every spelling', async () => {
  await testMember(server, 'professional', 'Ana', { personalData: { subdomain: 'ana' } } as never)
  const routes = Object.entries(paths).map(([name, path]) => ({ name, path, component: {} }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  const known = Object.values(paths).map((path) => path.replace(/:address.*/, 'no/existe').replace(/:\w+/g, 'ana'))
  const spelled = known.flatMap((path) =>
    [path, path.toUpperCase(), path.replace(/\/?$/, '/'), path.replace(/\/$/, ''), `${path}x/`, `/x${path}`])
  const statuses = await Promise.all(spelled.map(async (path) => [path, (await get(path)).status]))
  expect(statuses).toEqual(spelled.map((path) => [path, router.resolve(path).name === 'notFound' ? 404 : 200]))
  expect((await get('/nadie/landing')).status).toBe(404)
})

it('Search engines find one address for each studio that sells on its landing page', async () => {
  for (const [subdomain, pricing] of [['mar', [{ name: 'Online' }]], ['sol', '']] as const) {
    const landingInfo = { ...firstLanding(subdomain), pricing }
    await testMember(server, 'professional', 'Mar', { personalData: { subdomain }, landingInfo } as never)
  }
  const [, sitemap] = (await (await get('/robots.txt')).text()).split(/Sitemap: |\n/)
  const address = `${server.address}/mar/landing`
  expect(await (await fetch(sitemap!)).text()).toBe(`${address}\n`)
  expect(await (await get('/M%C3%A1r/Landing/')).text()).toContain(`<link rel="canonical" href="${address}">`)
})

it('Link previews of a studio show its name, and no markup from its texts takes effect', async () => {
  const h1 = '</title><script>"$&"'
  await testMember(server, 'professional', 'Vera', {
    personalData: { business: 'Estudio Gil', subdomain: 'gil' },
    landingInfo: { h1, h2: 'Ven', h3: '', transformations: { transformation1: '', transformation2: 'foto' } },
  } as never)
  const title = '&#60;/title&#62;&#60;script&#62;&#34;$&#38;&#34; · Estudio Gil'
  for (const path of ['/gil/landing', '/G%C3%ADl/Landing/', '/checkout-form/gil/?product=uno']) {
    const text = await (await get(path)).text()
    expect(text.match(/<title>.*/g)).toEqual([`<title>${title}</title>`])
    expect(text).toContain(`<meta property="og:title" content="${title}">`)
    expect(text).toContain('<meta name="description" content="Ven">')
    expect(text).toContain(`<meta property="og:image" content="${server.address}/files/Images/foto">`)
  }
  expect(await (await get('/nadie/landing')).text()).toContain('<title>Korvana</title>')
})

it.each([
  { path: '/clientes', cookie: 'login-half=abc', isShown: true },
  { path: '/', cookie: 'a=1; login-half=abc', isShown: true },
  { path: '/dashboard-cliente', cookie: 'login-half=abc', isShown: true },
  { path: '/clientes', cookie: 'a=1', isShown: false },
  { path: '/login', cookie: 'login-half=abc', isShown: false },
])('The page shows a skeleton first only if a screen for somebody signed in follows: $path, $cookie', async (
  { path, cookie, isShown },
) => {
  expect((await (await get(path, { cookie })).text()).includes('class="opening">')).toBe(isShown)
})

it.each(['/', '/index', '/index/', '/index.html/', '/%69ndex.html', '/index.html.gz', '//'])(
  'The page has its policy and its settings at %s',
  async (path) => {
    const answer = await get(path)
    expect(answer.headers.get('content-security-policy')).toContain("script-src 'self'")
    expect(await answer.text()).toContain('id="platform-settings"')
  },
)

it.each(['/assets/../img/studio.jpg', '/assets/%2e%2e/img/studio.jpg', '/./index.html'])(
  'A path with dots is refused, since a cache could store the answer for the direct path: %s',
  async (path) => {
    const { port } = new URL(server.address)
    const status = await new Promise((resolve, reject) =>
      request({ port, path }, (answer) => resolve(answer.resume().statusCode)).once('error', reject).end())
    expect(status).toBe(404)
  },
)

it.each([
  { path: '/gil%00/landing', status: 404 },
  { path: '/checkout-form/%00/', status: 200 },
  { path: '/%E0%A4%A/landing', status: 404 },
  { path: '/api/home-screen/icon?studio=%00', status: 400 },
  { path: '/files/uploads/%00', status: 404, method: 'HEAD', headers: { 'Tus-Resumable': '1.0.0' } },
])('A request for an impossible address is not logged: $path', async ({ path, status, ...request }) => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect((await fetch(server.address + path, request)).status).toBe(status)
  expect(told).not.toHaveBeenCalled()
})

it('Browsers are bound to HTTPS only if the server\'s address has it', async () => {
  const port = await freePort()
  const secure = await startTestServer({ page }, { ROOT_URL: 'https://korvana.example', PORT: String(port) })
  const answers = [await fetch(`http://127.0.0.1:${port}/assets/kept.js`), await get('/')]
  await secure.close()
  expect(answers.map(({ headers }) => headers.get('strict-transport-security'))).toEqual(['max-age=31536000', null])
})
