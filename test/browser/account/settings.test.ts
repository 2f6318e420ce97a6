import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { marketingStandIn } from '../../server/account/marketing'
import { memberPassword } from '../../server/support'
import { press, seeSuccess, withFailingLine } from '../gestures'
import { browserTeam, signIn } from '../support'
import { flawsOf } from '../walk/flaws'

const marketing = await marketingStandIn()
const personalData = {
  name: 'Laura', surname: 'Gil', email: 'laura@example.com', phone: '600', birthdate: '1990-01-01',
  subdomain: 'ajustes', colorBackground: '#0f766e', colorText: '#ffffff',
}
const { db, owner, client, newCollaborator, open } =
  await browserTeam({ owner: { personalData } }, marketing.environment)

const stored = async () => (await db.professionals.get(owner.id))!
const brandOf = (page: Page) =>
  page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--brand').toUpperCase())

it('An owner changes the logo, the colours and the menu of the app, and his client sees it at once', async () => {
  const page = await open(owner, '/editar-perfil-profesional', { width: 1280, expected: /ActiveCampaign/ })
  const clientPage = await open(client, '/', { width: 390 })
  await expect.poll(() => brandOf(clientPage)).toBe('#0F766E')

  await page.locator('#fileInputLogo').setInputFiles('server/demo/pictures/logo-vidal.png')
  await page.locator('#saveprofile').getByRole('button', { name: 'Guardar' }).click()
  await seeSuccess(page, 'Perfil actualizado con éxito')
  const { logoId } = (await stored()).personalData.images ?? {}
  await clientPage.locator(`img[src*="${logoId}"]`).first().waitFor({ state: 'attached' })

  expect(await page.locator('#colorBackground').inputValue()).toBe('#0F766E')
  await page.getByRole('radio', { name: 'Coral' }).check()
  await page.locator('#saveTheme').getByRole('button', { name: 'Guardar' }).click()
  await seeSuccess(page, 'Perfil actualizado con éxito')
  await expect.poll(() => Promise.all([page, clientPage].map(brandOf))).toEqual(['#FF758D', '#FF758D'])

  await page.locator('#surname').fill('Núñez')
  await page.locator('#updateAccount').getByRole('button', { name: 'Guardar' }).click()
  await seeSuccess(page, 'Perfil actualizado con éxito')
  expect((await stored()).personalData).toMatchObject({ surname: 'NÚÑEZ', images: { logoId } })

  await page.getByRole('tab', { name: 'Mis plataformas' }).click()
  await page.locator('#sessionsMenu').click()
  await page.getByRole('button', { name: 'Si, cambiar' }).click()
  await seeSuccess(page, 'Menú de la App actualizado correctamente')
  await clientPage.locator('#footerMobileId').getByText('Sesiones').waitFor()

  await page.locator('#inputUrlActiveCampaign').fill('https://evil.example')
  await page.locator('#inputKeyActiveCampaign').fill('clave')
  await page.locator('#saveBtnActiveCampaign').click()
  await page.getByText('Escribe la URL de tu cuenta').waitFor()
  await page.locator('#inputUrlActiveCampaign').fill(marketing.address)
  await page.locator('#saveBtnActiveCampaign').click()
  await seeSuccess(page, 'guardada con exito')
  marketing.answer = (response) => response.writeHead(403).end()
  await page.locator('#syncActiveCampaign').click()
  await page.getByText('ActiveCampaign no acepta tu clave').waitFor()
  expect(await flawsOf(page)).toEqual([])

  await page.goto('/editar-perfil-profesional?section=metrics')
  await page.locator('#settings').waitFor()
  await page.locator('#metricName').fill('Pulso')
  await page.locator('#unitSelect').selectOption({ label: 'Otro' })
  await page.locator('#newUnit').fill('ppm')
  await page.getByRole('button', { name: 'Añadir' }).click()
  await seeSuccess(page, 'Métrica creada con éxito')
  await page.getByRole('button', { name: 'Actualizar para todos' }).click()
  await page.getByRole('button', { name: 'Si, actualizar' }).click()
  await seeSuccess(page, 'Estas métricas ya están disponibles')
  expect((await db.clients.get(client.id))?.evolution.metrics).toMatchObject([{ name: 'Pulso', unit: 'ppm' }])

  await clientPage.getByRole('link', { name: 'Más' }).click()
  await clientPage.getByRole('link', { name: 'Reserva de sesiones' }).click()
  await page.getByLabel('Sólo las del día siguiente').check()
  await page.getByRole('link', { name: 'Clientes', exact: true }).click()
  await press(page, 'Seguir editando')
  await page.locator('#saveBookingSince').click()
  await clientPage.getByText('sesiones disponibles para mañana').waitFor()
  await seeSuccess(page, 'Preferencias actualizadas')

  await page.locator('#printNutriPlan').check()
  // A change on another of his devices meanwhile is not undone by this save.
  await owner.call('printConfig', true, false)
  await page.locator('#printWorkOut:checked').waitFor()
  await page.locator('#savePrintConfig').click()
  await seeSuccess(page, 'Preferencias actualizadas')
  expect((await stored()).preferences).toEqual({ print: { workout: true, nutriPlan: true } })
  expect(await flawsOf(page)).toEqual([])
})

it.each(['/editar-perfil-profesional', '/editar-perfil-profesional-old'])(
  'At %s a trainer does not undo what he has changed on another device and this page has not received',
  async (path) => {
    const page = await open(owner, path, { width: 1280 })
    const loseLine = await withFailingLine(page)
    await page.locator('#surname').fill('Sanz')
    loseLine()
    const meanwhile = { phone: '611', description: 'Entreno', mode: 'hybrid', colorText: '#000000' } as const
    await owner.call('updateProfessionalProfile', meanwhile)
    await page.locator('#updateAccount .form-actions button').click()
    await expect.poll(stored).toMatchObject({
      personalData: { surname: 'SANZ', phone: '611', description: 'Entreno', colorText: '#000000' },
      subscriptionData: { mode: 'hybrid' },
    })
  },
)

it('An owner invites a collaborator and removes another, whose page is then signed out', async () => {
  const leaving = await newCollaborator('Carlos')
  const hisPage = await open(leaving, '/editar-perfil-profesional?section=myPlatforms', { width: 1280 })
  await hisPage.locator('#updateAccount').waitFor()
  const page = await open(owner, '/equipo', { width: 390 })

  const remove = async (name: string) => {
    await page.getByRole('button', { name: `Acciones: ${name}` }).click()
    await page.getByRole('menuitem', { name: 'Eliminar' }).click()
  }
  await remove('Diego Gil')
  await page.getByText('Este colaborador tiene clientes asignados').waitFor()
  await press(page, 'OK')
  await remove('Carlos Gil')
  await page.getByRole('button', { name: 'Si, eliminar' }).click()
  await seeSuccess(page, 'El colaborador se ha eliminado correctamente')
  expect(await page.locator('#grid-team .list-row-title').allInnerTexts()).toEqual(['Diego Gil'])
  await hisPage.waitForURL(/\/login\?to=/)

  await page.getByRole('button', { name: 'Añadir miembro' }).click()
  await page.locator('#email').fill('alba@example.com')
  await page.locator('#name').fill('Alba')
  await page.locator('#surname').fill('Muñoz')
  await page.getByRole('button', { name: 'Confirmar' }).click()
  await page.locator('#grid-guests').getByText('Alba Muñoz', { exact: true }).waitFor()
})

it('On a phone the profile leads to the options menu, and the pages of the menu lead back to it', async () => {
  const page = await open(owner, '/editar-perfil-profesional', { width: 390 })
  await page.locator('button.topNavMobile-title').click()
  await page.getByRole('link', { name: 'Más opciones' }).click()
  await page.getByRole('link', { name: 'Documentos compartidos' }).click()
  await page.getByRole('button', { name: 'Volver' }).click()
  await page.getByText('Cerrar sesión').filter({ visible: true }).click()
  await page.waitForURL('**/login')
})

it('A photo that arrives after its trainer has signed out is not given to the next user', async () => {
  const page = await open(owner, '/editar-perfil-profesional', { width: 390 })
  const held = new Promise<() => Promise<void>>((hold) => {
    void page.route('**/files/uploads/*', async (upload) => {
      if (upload.request().method() !== 'PATCH') return upload.continue()
      const response = await upload.fetch()
      hold(() => upload.fulfill({ response }))
    })
  })
  await page.locator('#fileInputPhoto').setInputFiles('server/demo/pictures/marta.jpg')
  const arrive = await held
  await page.locator('button.topNavMobile-title').click()
  await page.getByRole('link', { name: 'Más opciones' }).click()
  await press(page, 'Descartar')
  await page.getByText('Cerrar sesión').filter({ visible: true }).click()
  await page.getByText('Las fotos que faltan por subir se perderán').waitFor()
  await press(page.getByRole('alertdialog'), 'Cerrar sesión')
  await page.waitForURL('**/login')
  await arrive()

  await signIn(page, client.email, memberPassword)
  await page.getByRole('link', { name: 'Más' }).click()
  await page.locator('a[href="/editar-perfil"]:visible').first().click()
  await page.getByLabel('teléfono').fill('600')
  await page.getByLabel('Altura').fill('170')
  await page.getByRole('button', { name: 'Actualizar perfil' }).click()
  await seeSuccess(page, 'Perfil actualizado con éxito')
})
