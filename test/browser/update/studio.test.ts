import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, inject, test, vi } from 'vitest'
import { dayText } from '@/client/korvanaViews/common/calendar/days'
import { emailOf, trainerEmails } from '@/server/demo/people'
import { startCompanion } from '../../companion'
import { freePort } from '../../freePort'
import { lastRelease } from '../../lastRelease'
import { testPage } from '../../server/support'
import { onDevice, press } from '../gestures'
import { lineFaults, openPage } from '../support'
import { studio } from '../walk/visits'
import { walkAs } from '../walk/walk'

vi.unmock('@/server/account/passwords')

/** Updates a studio from the last release while its people work: their pages go on, and every screen renders. */

const folder = mkdtempSync(join(tmpdir(), 'korvana-update-'))
/** Settings for both versions, which have the same address. */
const env = { PORT: String(await freePort()), DEMO_PASSWORD: inject('password'), LIMIT_FACTOR: '1000' }
const former = startCompanion([process.execPath, lastRelease().studio, folder], { env })
await former.printed(/Korvana: (\S+)[^]*@/)

const usual = studio.address
studio.address = `http://localhost:${env.PORT}`
afterAll(() => void (studio.address = usual))

/** Errors that an update causes: files of the former version are missing, and the server was away for a moment. */
const faultsOfUpdate = new RegExp(`${lineFaults.source}|404|apply style`)

async function openAs(email: string, path: string): Promise<Page> {
  const line = testPage(studio)
  const login = await line.signIn(email, inject('password'))
  line.close()
  return openPage({ ...studio, path, login, expected: faultsOfUpdate, kept: true })
}

test('A page that is open during an update goes on, and the new version shows when it is opened again', async () => {
  const marta = await openAs(emailOf({ name: 'Marta' }), '/dashboard-cliente')
  const laura = await openAs(trainerEmails.laura, '/clientes')
  const versionOf = (page: Page) => page.evaluate(() => document.querySelector<HTMLScriptElement>('script[src]')!.src)
  const before = await versionOf(marta)
  await expect.poll(() => marta.evaluate(() => caches.match('/dashboard-cliente').then(Boolean)))
    .toBe(true)
  await former.end()
  await marta.getByLabel('Registrar actividad física').click()
  await marta.getByLabel('Título').fill('Pilates')
  await marta.getByLabel('Fecha').fill(dayText())
  await press(marta, 'Guardar')
  await marta.getByText('está a salvo en este dispositivo').waitFor()

  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
  // Loads the server again, with the real functions for passwords.
  vi.resetModules()
  const { startDemo } = await import('@/server/demo/start')
  const server = await startDemo(folder, { page: 'build/page' })
  vi.unstubAllEnvs()
  afterAll(async () => {
    await server.close()
    rmSync(folder, { recursive: true, force: true })
  })
  await expect.poll(() => onDevice(marta, 'calls')).toEqual([])
  expect(await server.services.db.calEvents.count({ title: 'Pilates' })).toBe(1)

  // The files of this screen were deleted with the former version.
  await laura.getByRole('link', { name: 'Librería' }).first().click()
  await laura.getByRole('heading', { name: 'Ejercicios' }).first().waitFor()

  await marta.reload()
  await expect.poll(async () => {
    await marta.goto('/dashboard-cliente')
    return versionOf(marta)
  }, { interval: 2000 }).not.toBe(before)
  await marta.getByText('Pilates').first().waitFor()
})

walkAs(['laura', 'diego', 'marta', 'javier', 'visitor'], [390])
