import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Server } from '@/server/server'
import { startTestServer } from '../support'

const page = mkdtempSync(join(tmpdir(), 'korvana-page-'))
let server: Server

beforeAll(async () => {
  mkdirSync(join(page, 'assets'))
  writeFileSync(join(page, 'index.html'), '<head></head>')
  writeFileSync(join(page, 'assets/kept.js'), 'kept')
  writeFileSync(join(page, 'assets/gone.js'), 'gone')
  writeFileSync(join(page, 'index.html.gz'), gzipSync('<head></head>'))
  server = await startTestServer({ page })
})
afterAll(async () => {
  await server.close()
  rmSync(page, { recursive: true })
})

const get = (path: string, headers = {}) => fetch(server.address + path, { headers })

it('serves files and pages, and goes on after requests that cannot be met', async () => {
  const impossible = await get('/assets/kept.js', { range: 'bytes=3-1' })
  expect([impossible.status, await impossible.text()]).toEqual([200, 'kept'])

  rmSync(join(page, 'assets/gone.js'))
  await expect(get('/assets/gone.js').then((response) => response.text())).rejects.toThrow(/fetch failed|terminated/)

  expect((await get('/assets/never.js')).status).toBe(404)
  const screen = await get('/clientes')
  expect(await screen.text()).toContain('id="settings"')
  expect(screen.headers.get('content-security-policy')).toContain("script-src 'self'")
})

it.each(['/', '/index', '/index/', '/index.html/', '/%69ndex.html', '/index.html.gz', '//'])(
  'gives the page its policy and settings as %s',
  async (path) => {
    const answer = await get(path)
    expect(answer.headers.get('content-security-policy')).toContain("script-src 'self'")
    expect(await answer.text()).toContain('id="settings"')
  },
)

it('binds browsers to https only where that is its address', async () => {
  const free = createServer().listen(0)
  const { port } = free.address() as AddressInfo
  await new Promise((resolve) => free.close(resolve))
  const secure = await startTestServer({ page }, { ROOT_URL: 'https://korvana.example', PORT: String(port) })
  const answers = [await fetch(`http://127.0.0.1:${port}/assets/kept.js`), await get('/')]
  await secure.close()
  expect(answers.map(({ headers }) => headers.get('strict-transport-security'))).toEqual(['max-age=31536000', null])
})
