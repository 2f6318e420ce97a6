import type { Page } from 'playwright-core'
import { afterAll, describe, expect, it } from 'vitest'
import { testStripe } from '../../server/payments/stripe'
import { memberPassword, startTestServer, testMember, unique } from '../../server/support'
import { press } from '../gestures'
import { openAs, openPage, signIn } from '../support'
import { flawsOf } from '../walk/flaws'
import { answer, fillAccount, password } from './wizard'

const plan = {
  id: 'mensual',
  name: 'Mensual',
  description: '',
  price: 49.9,
  frecuency: '3',
  stripePlan: '',
  stripeProduct: '',
  removed: true,
}

// With card payment, since its pages may use more third-party services than others.
const stripe = await testStripe('discreet')
const settings = { ...stripe.environment, STORE_IOS: 'https://ios.example' }
const server = await startTestServer({ page: 'build/page' }, settings)
afterAll(() => server.close())

const newEmail = () => `${unique('nora')}@example.com`
const path = (page: Page) => page.url().slice(server.address.length)
const isAt = (page: Page, step: string) => page.getByText(step, { exact: true }).waitFor()

/** Creates a trainer with places for `maxActiveClients`, and returns the link to his sign-up form. */
async function trainer(maxActiveClients: number) {
  const subdomain = unique('vera').toLowerCase()
  const owner = await testMember(server, 'professional', 'Vera', {
    personalData: { name: 'Vera', email: newEmail(), phone: '600', subdomain, business: 'VERA' },
    paymentsData: { maxActiveClients, products: [plan] },
  })
  await stripe.connect({ db: server.services.db, owner })
  const setPlaces = (places: number) =>
    server.services.db.professionals
      .update(owner.id, ({ paymentsData }) => void (paymentsData!.maxActiveClients = places))
  return { ...owner, subdomain, setPlaces, link: `/checkout-form/${subdomain}/` }
}

const open = (link: string) => openPage({ address: server.address, path: link })

describe('An invited client', () => {
  it('sees a message beside each wrong field, and loses no answer by going back', async () => {
    const { link } = await trainer(-1)
    const email = newEmail()
    const page = await open(`${link}?product=invitation&email=${email}&name=Nora`)
    expect(await page.getByLabel('Email').getAttribute('readonly')).not.toBeNull()
    await press(page, 'Continuar')
    await page.getByText('Debes aceptar los términos y condiciones de uso').waitFor()
    await page.getByLabel('Acepto los').check()
    await page.getByLabel('Crea tu contraseña').fill('con_guion')
    await press(page, 'Continuar')
    await page.getByText('Por favor, indica tus apellidos').waitFor()
    await page.getByText('Debe tener al menos 6 caracteres, sin guion bajo').waitFor()
    expect(await page.getByText('Por favor, indica tu nombre').count()).toBe(0)

    await page.getByLabel('Apellidos').fill('Gil')
    await page.getByLabel('Crea tu contraseña').fill(password)
    await press(page, 'Continuar')
    await page.getByRole('button', { name: 'Mujer' }).click()
    await page.getByRole('button', { name: 'Perder peso' }).click()
    await press(page, 'Continuar')
    await page.getByText('Por favor, indica tu fecha de nacimiento').waitFor()
    await page.locator('[name=birthdate]').fill('0090-05-17')
    await press(page, 'Continuar')
    await page.getByText('Escribe el año completo').waitFor()
    await page.locator('[name=birthdate]').fill('1990-05-17')
    await press(page, 'Continuar')
    await page.locator('[name=weight]').fill('80,6 kg')
    await press(page, 'Continuar')
    await page.getByText('Escribe el peso en kilos').waitFor()
    await page.locator('[name=weight]').fill('80,6')
    await press(page, 'Continuar')
    await page.locator('[name=height]').fill('1,75')
    await press(page, 'Continuar')
    await page.getByText('Escribe la altura en centímetros').waitFor()

    // By the browser's Back, and by the button.
    await page.goBack()
    await isAt(page, '5 de 9')
    expect(await page.locator('[name=weight]').inputValue()).toBe('80,6')
    await press(page, 'Volver')
    await isAt(page, '4 de 9')
    expect(await page.locator('[name=birthdate]').inputValue()).toBe('1990-05-17')
  })

  it('who has an account already is led from the invitation to the login page', async () => {
    const { link, email } = await trainer(-1)
    const page = await open(`${link}?product=invitation&email=${email}&name=Nora`)
    await page.getByText('Esa dirección de email ya existe').waitFor()
    await page.getByRole('link', { name: 'Inicia sesión' }).click()
    expect(await page.getByLabel('Nombre de usuario o email').inputValue()).toBe(email)
  })

  it('gets an account and is in the trainer’s list at once, even if the connection breaks half-way', async () => {
    const { link, subdomain, subscribe, cache, call } = await trainer(1)
    await subscribe('allClientsIncludingArchivedOnlyPersonalData')
    const clients = () => cache.collection('clients').find().map(({ personalData, tags }) => [personalData.email, tags])
    const email = newEmail()
    const page = await open(`${link}?product=invitation&${await call('signTags', ['Online', 'Fuerza'])}`)
    let holdsStill: Promise<boolean> | undefined
    await page.routeWebSocket(/socket/, (line) => {
      const toServer = line.connectToServer()
      line.onMessage((sent) => {
        if (holdsStill || !sent.includes('"createClient"')) return toServer.send(sent)
        holdsStill = page.locator('.step-frame section').evaluate((step: HTMLElement) => step.inert)
        void holdsStill.then(() => line.close())
      })
    })
    await page.reload()
    await fillAccount(page, email)
    await answer(page)
    // The phone closes the page just before the last step.
    await page.reload()
    await fillAccount(page, email)
    await isAt(page, '9 de 9')

    await press(page, 'Finalizar')
    await page.getByText('Descarga la app para comenzar').waitFor()
    expect(path(page)).toBe(`/checkout-completed/${subdomain}/`)
    await page.getByText(`Usuario: ${email}`).waitFor()
    expect(await holdsStill).toBe(true)
    await expect.poll(clients).toEqual([[email, ['Online', 'Fuerza']]])
    expect(await server.services.db.clients.findOne({ 'personalData.email': email }))
      .toMatchObject({ personalData: { notes: expect.stringContaining('Ganar músculo') } })

    await page.goto('/login-clientes')
    await signIn(page, email, password)
    await page.waitForURL('**/dashboard-cliente')
  })

  it('who has signed up in another tab meanwhile is led to the login page', async () => {
    const { link } = await trainer(-1)
    const email = newEmail()
    const page = await openPage({ address: server.address, path: link, expected: /Ya existe una cuenta/ })
    await fillAccount(page, email)
    await answer(page)
    const { accountId } = await testMember(server, 'client', 'Nora')
    const now = { email, emailKey: email.toLowerCase() }
    await server.services.db.accounts.update(accountId, (account) => void Object.assign(account, now))
    await press(page, 'Finalizar')
    await isAt(page, '1 de 9')
    await page.getByRole('link', { name: 'Inicia sesión' }).click()
    expect(await page.getByLabel('Nombre de usuario o email').inputValue()).toBe(email)
  })

  it('is refused and remembered if the last place is taken while he answers', async () => {
    const { link, id, setPlaces } = await trainer(1)
    const email = newEmail()
    const page = await open(link)
    await fillAccount(page, email)
    await answer(page)
    await setPlaces(0)
    await press(page, 'Finalizar')
    await page.getByText('SIN PLAZAS DISPONIBLES').waitFor()
    await expect.poll(() => server.services.db.leads.find({ professionalId: id })).toMatchObject([{ email }])
    expect(await server.services.db.accounts.findOne({ emailKey: email.toLowerCase() })).toBeUndefined()
  })

  it('is refused and remembered while there is no place', async () => {
    const { link, subdomain, id, email } = await trainer(0)
    const page = await open(link)
    await fillAccount(page, email)
    await page.getByText('Esa dirección de email ya existe').waitFor()

    const free = newEmail()
    await page.getByLabel('Email').fill(free)
    await press(page, 'Continuar')
    await page.getByText('SIN PLAZAS DISPONIBLES').waitFor()
    expect(path(page)).toBe(`/checkout-noVacancies/${subdomain}/`)
    await expect.poll(() => server.services.db.leads.find({ professionalId: id }))
      .toMatchObject([{ email: free, name: 'Nora' }])
  })
})

describe('A person who opens the link of a plan', () => {
  it('signs out first, answers, and can return from the payment to the answers', async () => {
    const { link, subdomain, email } = await trainer(-1)
    const page = await open('/login-clientes')
    await signIn(page, email, memberPassword)
    await page.waitForURL('**/clientes')
    await page.goto(`${link}?product=mensual`)
    await press(page, 'Volver')
    await page.waitForURL(`**/${subdomain}/landing`)
    await page.goto(`${link}?product=mensual`)
    await press(page, 'Cerrar sesión y seguir')
    await page.getByText('49.9 € cada 3 meses').waitFor()
    await fillAccount(page, newEmail())
    await answer(page)
    // The payment service hangs. The card page waits for it, but Back does not.
    stripe.setFaults(({ name }) => (name === 'POST /v1/setup_intents' ? { when: 'before', how: 'hangs' } : undefined))
    await press(page, 'Finalizar')
    await page.waitForURL(`**/checkout-pay/${subdomain}**`)
    expect(path(page)).toContain('?product=mensual')

    await page.getByLabel('Número de tarjeta').waitFor()
    await isAt(page, '10 de 10')
    await page.goBack()
    await isAt(page, '9 de 10')
    expect(await page.locator('[name=parq6][value=no]').getAttribute('aria-pressed')).toBe('true')
    // After a reload everything but the password is there, and without it every address leads to the first step.
    await page.reload()
    await isAt(page, '1 de 10')
    expect(await page.getByLabel('Nombre').inputValue()).toBe('Nora')
    expect(await page.getByLabel('Crea tu contraseña').inputValue()).toBe('')
    await page.goto('/')
    await page.waitForURL('**/login-clientes')
  })

  it.each([
    ['keeps her answers when she corrects her name and email', 'Sí, son mías', '1990-05-17'],
    ['finds no answers of the person before on a studio\'s tablet', 'No, soy otra persona', ''],
  ])('%s', async (_, whose, birthdate) => {
    const { link } = await trainer(-1)
    const page = await open(`${link}?product=mensual`)
    await fillAccount(page, newEmail())
    await answer(page)
    await page.goto(`${link}?product=mensual`)
    await page.getByLabel('Apellidos').fill('Vidal')
    await page.getByLabel('Email').fill(newEmail())
    await page.getByLabel('Crea tu contraseña').fill(password)
    await page.getByLabel('Acepto los').check()
    await press(page, 'Continuar')
    await press(page, whose)
    await isAt(page, '2 de 10')
    await page.getByRole('button', { name: 'Mujer' }).click()
    await page.getByRole('button', { name: 'Ganar músculo' }).click()
    expect(await page.locator('[name=birthdate]').inputValue()).toBe(birthdate)

    await page.goto(`${link}?product=mensual`)
    await page.getByText('¿No eres Nora Vidal?').waitFor()
    await press(page, 'Empieza de nuevo')
    await page.getByText('¿No eres Nora Vidal?').waitFor({ state: 'detached' })
    expect(await page.getByLabel('Nombre').inputValue()).toBe('')
  })

  it('sees no message that the link is invalid while his old login is ending on a slow connection', async () => {
    const { link, email } = await trainer(-1)
    const page = await openAs({ email }, { address: server.address, path: link })
    await page.getByText('Lo primero es crearte una cuenta').waitFor()
    let arrive = () => {}
    const arrival = new Promise<void>((resolve) => (arrive = resolve))
    let lines = 0
    await page.routeWebSocket(/socket/, (line) => {
      const toServer = line.connectToServer()
      if (lines++) toServer.onMessage((message) => void arrival.then(() => line.send(message)))
    })
    await page.goto(`${link}?product=mensual`)
    const form = page.getByText('Lo primero es crearte una cuenta')
    await form.waitFor()
    await press(page, 'Cerrar sesión y seguir')
    await form.waitFor({ state: 'hidden' })
    expect(await page.getByText('Este enlace no es válido').count()).toBe(0)
    arrive()
    await page.getByText('49.9 €').waitFor()
  })
})

it('The link of a product leads a client directly to the payment, and a visitor to the sign-up', async () => {
  const { link, subdomain, id } = await trainer(-1)
  const { db } = server.services
  const product = {
    name: 'Bono 10',
    description: '',
    price: '300',
    visibleAllClients: true,
    professionalId: id,
    removed: false,
  }
  const { _id: addon } = await db.addons.insert({ ...product, createdAt: '2026-01-01T00:00:00.000Z' })
  const page = await open(`${link}?addon=${addon}`)
  await page.getByText('300 €').waitFor()
  await isAt(page, '1 de 10')

  const client = await testMember(server, 'client', 'Ana', { subscriptionData: { professionalId: id } })
  await page.goto('/login-clientes')
  await signIn(page, client.email, memberPassword)
  await page.waitForURL('**/dashboard-cliente')
  await page.goto(`${link}?addon=${addon}`)
  await expect.poll(() => path(page)).toBe(`/checkout-pay-addon/${subdomain}/?addon=${addon}`)

  await db.professionals.update(id, ({ paymentsData }) => void delete paymentsData!.stripe_user_id)
  const unpayable = await open(`${link}?addon=${addon}`)
  await unpayable.getByText('Este entrenador no acepta pagos con tarjeta').waitFor()
  expect([await unpayable.getByLabel('Email').count(), await flawsOf(unpayable)]).toEqual([0, []])

  await db.addons.update(addon, (stored) => void (stored.removed = true))
  await (await open(`${link}?addon=${addon}`)).getByText('Esta oferta ya no está disponible').waitFor()
})
