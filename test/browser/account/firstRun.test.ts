import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { startTestServer, unique } from '../../server/support'
import { follow, path, press } from '../gestures'
import { openPage } from '../support'

const server = await startTestServer({ page: 'build/page' })
afterAll(() => server.close())

const choosePicture = (page: Page, label: string, file: string) =>
  page.getByLabel(label).setInputFiles(`server/demo/pictures/${file}`)
const brand = (page: Page) =>
  page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--brand'))

it('A new trainer enters his data, chooses his brand, and finds his studio in its colours', async () => {
  const email = `${unique('laura')}@example.com`
  const page = await openPage({ address: server.address, path: '/acceso-usuarios-plataforma' })
  await page.getByLabel('Tu email').fill(email)
  await page.getByLabel('Elige una contraseña').fill('entrenar')
  await page.getByLabel('Nombre como negocio').fill(unique('Estudio'))
  await page.getByLabel('Acepto los').check()
  await press(page, 'Registrarme')
  await page.getByText('Cuentanos más sobre ti').waitFor()

  // Until he has finished, all other addresses lead to this form.
  const tab = await page.context().newPage()
  for (const elsewhere of ['/clientes', '/home-profesional', '/libreria/ejercicios']) {
    await tab.goto(elsewhere)
    await tab.getByText('Cuentanos más sobre ti').waitFor()
  }
  await tab.close()

  await page.getByLabel('Nombre').fill('Laura')
  await page.getByLabel('Apellidos').fill('Vidal')
  await press(page, 'Continuar')
  await expect.poll(() => page.getByText('Por favor, selecciona una opción').count()).toBe(2)
  await page.getByLabel('¿Cúantos clientes').selectOption('Aún no tengo clientes')
  await page.getByLabel('¿Tipo de servicios?').selectOption('Ambos')
  await press(page, 'Continuar')

  await choosePicture(page, 'Seleccionar foto', 'laura.jpg')
  // He need not wait for the upload.
  await press(page, 'Continuar')

  // Until he has a logo, the preview shows Korvana's, which his clients see too.
  await page.locator('.theme-preview img[src^="/img/logo-korvana"]').waitFor()
  await choosePicture(page, 'Seleccionar logo', 'logo-vidal.png')
  await page.locator('.theme-preview img[src^="/files/Images/"]').waitFor()
  await page.getByRole('radio', { name: 'Lavanda' }).check()
  // The theme only changes when he changes one of his own colours.
  await page.getByRole('radio', { name: 'Crea tu propio tema' }).check()
  await page.getByLabel('Color de texto', { exact: true }).fill('#fff')
  // They are still there after he has tried another theme.
  await page.getByRole('radio', { name: 'Coral' }).check()
  await page.getByRole('radio', { name: 'Crea tu propio tema' }).check()
  await press(page, 'Continuar')

  await press(page, 'Finalizar')
  await page.getByText('Por favor, introduce un teléfono de contacto').waitFor()
  await page.getByLabel('Teléfono').fill('600 123 456')
  await page.getByLabel('Fecha de nacimiento').fill('1987-03-21')
  await press(page, 'Atrás')
  await page.getByText('Previsualización del tema').waitFor()
  await press(page, 'Continuar')

  // A required answer that he has deleted after going back is reported at the end.
  await page.getByLabel('Teléfono').waitFor()
  await page.evaluate(() => history.go(-3))
  await page.getByLabel('Apellidos').fill('')
  await page.evaluate(() => history.go(3))
  await press(page, 'Finalizar')
  await page.getByLabel('Apellidos').and(page.locator(':focus')).fill('Vidal')
  await page.evaluate(() => history.back())
  await press(page, 'Finalizar')

  await page.getByText('Aún no tienes clientes reales').waitFor()
  expect([path(page), await brand(page)]).toEqual(['/clientes', '#A159FF'])
  expect(await server.services.db.professionals.findOne({ 'personalData.email': email })).toMatchObject({
    personalData: {
      name: 'Laura', surname: 'Vidal', businessNumber: 'noClients', phone: '600 123 456', birthdate: '1987-03-21',
      colorBackground: '#A159FF', colorText: '#FFFFFF',
      images: { profileId: expect.any(String), logoId: expect.any(String) },
    },
    subscriptionData: { mode: 'hybrid' },
    exerciseTags: expect.arrayContaining(['pierna']),
  })

  // Back skips the form, which is done.
  await page.goBack()
  await page.getByText('Ya has iniciado sesión').waitFor()

  // He can correct a typo in his email address here, since no mail would ever tell him about it.
  await page.goto('/home-profesional')
  await follow(page, email)
  await page.getByText('Cambiar correo').waitFor()
})
