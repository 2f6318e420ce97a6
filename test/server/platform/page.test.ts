import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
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
