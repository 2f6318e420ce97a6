import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { memberPassword, startTestServer, testMember, unique } from '../../server/support'
import { openAs, openPage, signIn } from '../support'

const server = await startTestServer({ page: 'build/page' })
afterAll(() => server.close())

const korvana = { colours: ['#0b5c46', '#e6ff85'], title: expect.stringMatching(/^Korvana - /) }

/** Returns what a phone's home screen would show: the name, and the colours of the icon's corner and first stroke. */
const homeScreen = (page: Page) => page.evaluate(async () => {
  const [icon, manifest] = ['apple-touch-icon', 'manifest'].map((kind) =>
    document.querySelector<HTMLLinkElement>(`link[rel=${kind}]`)!.href)
  const { name } = await (await fetch(manifest!)).json() as { name: string }
  const picture = new Image()
  picture.src = icon!
  await picture.decode()
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!
  context.drawImage(picture, 0, 0)
  const colours = [0, 0.32].map((across) => {
    const [red, green, blue] = context.getImageData(across * picture.width, picture.height / 2, 1, 1).data
    return '#' + [red, green, blue].map((channel) => channel!.toString(16).padStart(2, '0')).join('')
  })
  return { name, colours }
})

it.each([
  { brand: 'a usual one', chosen: ['#0f766e', '#ffffff'], shown: ['#0f766e', '#ffffff'] },
  { brand: 'white on yellow', chosen: ['#ffe600', '#ffffff'], shown: ['#ffe600', '#171c21'] },
  { brand: 'what a new trainer has', chosen: ['#00000', '#ffffff'], shown: korvana.colours },
])('A page has the colours of its trainer until he signs out: $brand', async ({ chosen, shown }) => {
  const [colorBackground, colorText] = chosen
  const subdomain = unique('vidal').toLowerCase()
  const personalData = { name: 'Laura', business: 'VIDAL', subdomain, colorBackground, colorText }
  const trainer = await testMember(server, 'professional', 'Laura', { personalData })
  trainer.close()

  const page = await openPage({ address: server.address, width: 1280, path: '/login' })
  const look = () =>
    page.evaluate(() => {
      const style = getComputedStyle(document.documentElement)
      return { colours: ['--brand', '--brand-text'].map((name) => style.getPropertyValue(name)), title: document.title }
    })
  const own = { colours: shown, title: 'VIDAL - Plataforma de entrenamiento personal' }
  expect(await look()).toEqual(korvana)

  await signIn(page, trainer.email, memberPassword)
  await page.getByRole('button', { name: 'Laura' }).click()
  await expect.poll(look).toEqual(own)
  await expect.poll(() => homeScreen(page)).toEqual({ name: 'VIDAL', colours: shown })

  await page.getByRole('menuitem', { name: 'Cerrar sesión' }).click()
  await page.waitForURL('**/login')
  await expect.poll(look).toEqual(korvana)

  await page.goto(`/${subdomain}/landing`)
  await expect.poll(look).toEqual(own)
  await page.getByRole('link', { name: 'ACCEDER' }).click()
  await page.getByRole('heading', { name: 'Bienvenido' }).waitFor()
  await page.reload()
  await expect.poll(look).toEqual(own)
})

it('A collaborator sees the new colours of the manager at once', async () => {
  const personalData = { name: 'Laura', colorBackground: '#0f766e', colorText: '#ffffff' }
  const manager = await testMember(server, 'professional', 'Laura', { personalData })
  const mate = await testMember(server, 'collaborator', 'Diego', { subscriptionData: { teamProfessional: manager.id } })
  for (const member of [manager, mate]) member.close()
  const page = await openAs(mate, { address: server.address, path: '/clientes' })
  const brand = () => page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--brand'))
  await expect.poll(brand).toBe('#0f766e')

  await server.services.db.professionals
    .update(manager.id, (stored) => void (stored.personalData.colorBackground = '#7c3aed'))
  await expect.poll(brand).toBe('#7c3aed')
})
