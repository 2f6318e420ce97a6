import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { midnight } from '@/server/demo/days'
import { simple } from '@/server/demo/training/items'
import { startCompanion } from '../../companion'
import { freePort } from '../../freePort'
import { findNginx } from '../../programs'
import { memberPassword } from '../../server/support'
import { press, sees } from '../gestures'
import { browserTeam, lineFaults, openPage, signIn } from '../support'

/** Tests Korvana behind nginx with the README's settings, which operators copy and no other test uses. */

const nginx = findNginx()
const { server, db, client, insert } = await browserTeam({}, { TRUST_PROXY: '1' })

/** Starts nginx with the README's settings, but with other names, ports and paths, and without IPv6. */
async function startNginx(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'korvana-nginx-'))
  const [port, plainPort] = [await freePort(), await freePort()]
  const [, written = ''] = /```nginx\n(map [^]+?)```/.exec(readFileSync('README.md', 'utf8')) ?? []
  const site = written
    .replaceAll('[::]', '127.0.0.2').replaceAll('443', `${port}`).replaceAll('80;', `${plainPort};`)
    .replace('3000', new URL(server.address).port)
    .replaceAll('/etc/letsencrypt/live/korvana.example', folder).replaceAll('korvana.example', 'localhost')
    .replace('/opt/korvana', resolve('.'))
  const buffers = ['client_body', 'proxy', 'fastcgi', 'uwsgi', 'scgi']
    .map((name) => `${name}_temp_path ${folder}/${name};`)
  writeFileSync(join(folder, 'nginx.conf'), `
    daemon off; master_process off; pid ${folder}/pid; error_log stderr notice;
    events {}
    http { include /etc/nginx/mime.types; gzip on; ${buffers.join(' ')} ${site} }`)
  const certificate = 'req -x509 -newkey rsa:2048 -nodes -subj /CN=localhost -keyout privkey.pem -out fullchain.pem'
  execFileSync('openssl', certificate.split(' '), { cwd: folder, stdio: 'ignore' })

  const proxy = startCompanion([nginx!, '-c', join(folder, 'nginx.conf')])
  onTestFinished(async () => {
    await proxy.end()
    rmSync(folder, { recursive: true })
  })
  await proxy.printed(/event method/)
  return `https://localhost:${port}`
}

it.runIf(nginx)('Behind it a client sees what is new, sends a photo, and opens her app offline', async () => {
  const address = await startNginx()
  const page = await openPage({ address, path: '/login-clientes', expected: lineFaults, kept: true })
  await signIn(page, client.email, memberPassword)
  await sees(page, 'No tienes próximas')
  await insert('calEvents', {
    clientId: client.id, type: 'workout', title: 'Pierna', date: midnight(0), completed: false, removed: false,
    workout: { name: 'Pierna', description: '', exercises: [simple('Sentadilla', 2, '10', 60)] },
  })
  await sees(page, 'Sentadilla')

  await page.goto('/agregar-fotos')
  await page.locator('#fileInputFront').setInputFiles('server/demo/pictures/marta.jpg')
  await press(page, 'Guardar')
  await expect.poll(() => db.Images.count({ 'meta.clientId': client.id })).toBe(1)

  await expect.poll(() => page.evaluate(() => caches.match('/dashboard-cliente').then(Boolean))).toBe(true)
  await page.context().setOffline(true)
  await page.goto('/dashboard-cliente')
  await sees(page, 'Sentadilla')
})
