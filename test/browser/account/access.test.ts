import type { WebSocketRoute } from 'playwright-core'
import { afterAll, describe, expect, it } from 'vitest'
import { emailOf, trainerEmails } from '@/server/demo/people'
import { mailsTo, resetLink } from '../../mails'
import { startTestServer, testMember, testPage, unique } from '../../server/support'
import { refused } from '../../server/team'
import { path, press } from '../gestures'
import { openAs, openPage, password as demoPassword, signIn } from '../support'

const password = 'entrenar'
const server = await startTestServer({ page: 'build/page' }, {
  FACEBOOK_PIXEL: '123',
  STORE_ANDROID: 'https://android.example/korvana',
})
afterAll(() => server.close())

const open = (path: string, width?: number) => openPage({ address: server.address, path, width })
const newEmail = () => `${unique('eva')}@example.com`
const lastMail = (email: string) => mailsTo(email, server.folder).at(-1)!

/** Signs a trainer up. Returns her email address, and a test page on which she is signed in. */
async function owner() {
  const [email, page] = [newEmail(), testPage(server)]
  await page.call('userSignup', email, password)
  await page.call('createProfessional', unique('Estudio'))
  await page.signIn(email, password)
  await page.call('updateProfessionalProfile', { name: 'Eva', surname: 'Ríos', phone: '600', birthdate: '1990-01-01' })
  return { email, page }
}

describe('A trainer', () => {
  it.each([390, 1280])('signs up on a window %i px wide and stays signed in', async (width) => {
    const page = await openPage({ address: server.address, path: '/login', width, height: 664 })
    const outside: string[] = []
    page.on('request', (request) => outside.push(new URL(request.url()).host))
    await page.getByRole('link', { name: 'Regístrate' }).click()

    await page.getByLabel('Tu email').fill(newEmail())
    await page.getByLabel('Elige una contraseña').fill(password)
    await page.getByLabel('Nombre como negocio').fill(unique('Mi Gym'))
    await page.getByRole('button', { name: 'Registrarme' }).click()
    await page.getByText('Debes aceptar los términos').waitFor()
    // The question about cookies is still open, and covers no field that cannot be scrolled clear of it.
    await page.getByLabel('Acepto los').check()
    // The operator's own tag is allowed on this page, unlike on the one before, but only after consent.
    await press(page, 'Rechazar')
    await press(page, 'Ajustes de cookies')
    expect(outside).not.toContain('connect.facebook.net')
    await press(page, 'Aceptar')
    await expect.poll(() => outside).toContain('connect.facebook.net')

    await page.getByRole('button', { name: 'Registrarme' }).click()
    // The next page is a new document, without that tag. Loading it must not cut the welcome short.
    await page.getByText('¡Bienvenido!').waitFor()
    await page.waitForTimeout(2000)
    expect(await page.getByText('¡Bienvenido!').isVisible()).toBe(true)
    await page.waitForURL('**/completar-perfil-profesional')
    await page.reload()
    await page.locator('#korvana-form').waitFor()
    expect(path(page)).toBe('/completar-perfil-profesional')
  })

  it.each([
    [599, '/clientes'],
    [600, '/home-profesional'],
  ])('signs in on a window %i px wide and sees %s', async (width, home) => {
    const { email } = await owner()
    const page = await open('/login-clientes', width)
    await page.getByLabel('Contraseña', { exact: true }).waitFor()
    // With a clock that was set back, Vue ignores some listeners. The browser must not send the form by itself then.
    await page.evaluate((hourAgo) => Object.assign(Date, { now: () => hourAgo }), Date.now() - 3_600_000)
    await signIn(page, email, 'equivocada'.repeat(30))
    await page.getByText('Email o contraseña incorrectos').waitFor()
    await signIn(page, email, password)
    await page.waitForURL(`**${home}`)
    await page.goto(`${server.address}/login`)
    await expect.poll(() => path(page)).toBe('/home-profesional')
  })

  it('sets a new password with the mailed link, and is signed in at once', async () => {
    const { email } = await owner()
    const page = await open('/login')
    await signIn(page, email, 'la de siempre')
    await page.getByText('Email o contraseña incorrectos').waitFor()
    await page.getByRole('link', { name: 'Recuperala aquí' }).click()
    // Her email address is filled in already.
    await page.getByRole('button', { name: 'Solicitar por email' }).click()
    await page.getByText('¡Email enviado correctamente!').waitFor()
    await page.waitForURL('**/login')

    const opened = await page.goto(resetLink(email, server.folder))
    expect(opened?.headers()['referrer-policy']).toBe('no-referrer')
    await expect.poll(() => path(page)).toBe(encodeURI('/restablecer-contraseña/-'))
    await page.reload()
    await page.getByLabel('Contraseña', { exact: true }).fill('otra clave')
    await page.getByRole('button', { name: 'Cambiar' }).click()
    await page.waitForURL('**/clientes')
    expect((await server.services.db.accounts.findOne({ emailKey: email }))?.reset).toBeUndefined()
  })

  it('opens an expired link, requests another one, and finds her email address on the login page', async () => {
    const { email } = await owner()
    // Cut off within an encoded letter, as some mail programs do.
    const page = await open(`/restablecer-contraseña/caducado%C3?email=${email}`)
    await page.getByRole('link', { name: 'Solicitar otro enlace' }).click()
    await page.getByRole('button', { name: 'Solicitar por email' }).click()
    await page.getByText('¡Email enviado correctamente!').waitFor()
    await expect.poll(() => page.getByLabel('Nombre de usuario o email').inputValue()).toBe(email)
  })
})

it('A confirmation link that was cut off shows a message, and does not ask about an account', async () => {
  const page = await open('/confirmar-email/abc')
  await page.getByText('Este enlace no está completo').waitFor()
  expect(await page.getByRole('button').count()).toBe(0)
})

it('A trainer who denies by mistake that an account is hers is asked again, and keeps it', async () => {
  const { email } = await owner()
  await expect.poll(() => lastMail(email)?.subject).toBe('Confirma tu email')
  const page = await openPage({ address: server.address, path: lastMail(email).links[0]! })
  await page.getByRole('button', { name: 'No he sido yo' }).click()
  await page.getByText('nadie podrá entrar en ella').waitFor()
  await page.getByRole('button', { name: 'No, cancelar' }).click()
  await page.getByRole('button', { name: 'Sí, es mi cuenta' }).click()
  await page.getByText('Email confirmado').waitFor()
})

it('An invited collaborator joins the team with the mailed link', async () => {
  const email = newEmail()
  const { page: inviting } = await owner()
  await inviting.call('addGuest', { email, name: 'Eva', surname: 'Ríos', type: 'collaborator' })
  const [link = ''] = lastMail(email).links

  // A stranger has already signed up with her email address.
  await testPage(server).call('userSignup', email, 'del intruso')
  await server.services.db.accounts.updateAll({ emailKey: email }, (account) => void (account.roles = ['client']))

  // Somebody else is still signed in on this phone.
  const other = await testMember(server, 'professional', 'Ana')
  other.close()
  const loginsOfOther = async () => (await server.services.db.accounts.get(other.accountId))?.logins.length
  const page = await openAs(other, { address: server.address, path: link, expected: /Ya existe/ })
  await expect.poll(() => page.getByLabel('Nombre').inputValue()).toBe('EVA')
  expect(await loginsOfOther()).toBe(2)
  expect(new URL(page.url()).pathname).toBe('/invitacion-equipo/-')
  const photo = page.locator('input[type=file]')
  await photo.setInputFiles('package.json')
  await page.getByLabel('Contraseña', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Crear cuenta' }).click()
  await press(page, 'Volver')
  expect(await loginsOfOther()).toBe(2)
  await page.getByRole('button', { name: 'Crear cuenta' }).click()
  await press(page, 'Cerrar sesión y seguir')
  await page.getByText('Error durante la subida').waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
  // The field is empty again, so she can go on without a photo or choose the same file: browsers report only a change.
  expect(await photo.inputValue()).toBe('')
  await page.getByRole('button', { name: 'Crear cuenta' }).click()
  await page.getByRole('button', { name: 'Recupera tu email' }).click()
  await page.getByRole('button', { name: 'No es mía: quitarle mi email' }).click()
  await page.getByText('Tu email vuelve a ser tuyo').waitFor()
  await page.getByText('Tu email vuelve a ser tuyo').waitFor({ state: 'hidden' })
  await photo.setInputFiles('public/img/user-profile.png')
  await page.getByRole('button', { name: 'Crear cuenta' }).click()
  await page.waitForURL('**/home-profesional')
  const joined = await server.services.db.professionals.findOne({ 'personalData.email': email })
  expect(await server.services.db.Images.get(joined?.personalData.images?.profileId ?? ''))
    .toMatchObject({ type: 'image/png' })
  await expect.poll(loginsOfOther).toBe(1)

  const again = await openPage({ address: server.address, path: link })
  await again.getByText('Esta invitación ya se ha aceptado').waitFor()
})

it('An invited client signs up on a page without a tracking pixel, whose address says nothing about him', async () => {
  const { email, page: inviting } = await owner()
  await inviting.call('insertPixelFb', '123')
  const trainer = await server.services.db.professionals.findOne({ 'personalData.email': email })
  const invited = newEmail()
  await inviting.call('addGuest', { email: invited, name: 'Eva', surname: 'Ríos', type: 'client' })

  const page = await open(`/${trainer!.personalData.subdomain}/landing`)
  const hasPixel = () => page.evaluate(() => 'fbq' in window)
  await expect.poll(hasPixel).toBe(true)
  const { pathname, search } = new URL(lastMail(invited).links[0]!)
  // Opens the link by the router, and not as a new document.
  await page.evaluate((link) => {
    history.pushState(history.state, '', link)
    dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
  }, pathname + search)
  const address = page.getByLabel('Email', { exact: true })
  await expect.poll(() => address.inputValue()).toBe(invited)
  await page.reload()
  await expect.poll(() => address.inputValue()).toBe(invited)
  expect(new URL(page.url()).search).toBe('?product=invitation')
  expect(await hasPixel()).toBe(false)

  // Each step has an address of its own, and a reload there leads back to the first.
  await page.getByLabel('Crea tu contraseña').fill(password)
  await page.getByLabel('Acepto los').check()
  await page.getByRole('button', { name: 'Continuar' }).click()
  await page.getByText('2 de 9').waitFor()
  await page.reload()
  await expect.poll(() => address.inputValue()).toBe(invited)

  // He can use another address, since the mail may have been forwarded, or the address may have a typo.
  expect(await address.getAttribute('readonly')).not.toBeNull()
  await press(page, 'Usar otro email')
  await expect.poll(() => address.evaluate((field) => field === document.activeElement)).toBe(true)
  const own = newEmail()
  await address.fill(own)
  await page.reload()
  await expect.poll(() => address.inputValue()).toBe(own)
  expect(await address.isEditable()).toBe(true)
})

it('An invited client takes her email address back from a stranger, by the link in her invitation', async () => {
  const { email, page: inviting } = await owner()
  const trainer = await server.services.db.professionals.findOne({ 'personalData.email': email })
  const invited = newEmail()
  await inviting.call('addGuest', { email: invited, name: 'Eva', surname: 'Ríos', type: 'client' })
  const stranger = testPage(server)
  await stranger.call('userSignup', invited, 'del intruso')
  const no = { parq1: 'no', parq2: 'no', parq3: 'no', parq4: 'no', parq5: 'no', parq6: 'no', parq7: 'no' } as const
  const person = { name: 'Eva', surname: 'Ríos', birthdate: '1990-05-17', weight: '60', height: '170' }
  await stranger.call('createClient', { ...person, ...no }, trainer!._id)
  await stranger.signIn(invited, 'del intruso')

  const [invitation] = mailsTo(invited, server.folder)
  const page = await openPage({ address: server.address, path: invitation!.links[0]! })
  await page.getByLabel('Crea tu contraseña').fill(password)
  await page.getByLabel('Acepto los').check()
  await page.getByRole('button', { name: 'Continuar' }).click()
  await page.getByRole('button', { name: 'Recupera tu email' }).click()
  await page.getByRole('button', { name: 'No es mía: quitarle mi email' }).click()
  await page.getByText('Tu email vuelve a ser tuyo').waitFor()
  await expect(stranger.call('fileKey')).rejects.toMatchObject(refused('No tienes permiso'))
  await page.getByText('Tu email vuelve a ser tuyo').waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: 'Continuar' }).click()
  await page.getByText('2 de 9').waitFor()
})

it('A client who opens a mailed link signs in on the clients\' page, and then sees the linked screen', async () => {
  const page = await openPage({ path: '/planes-cliente' })
  await page.waitForURL('**/login-clientes?to=/planes-cliente')
  await signIn(page, emailOf({ name: 'Marta' }), demoPassword)
  await page.waitForURL('**/planes-cliente')
})

it('An email address that was pasted with invisible characters is the same as the typed one', async () => {
  const email = newEmail()
  const page = await open('/acceso-usuarios-plataforma')
  await page.getByLabel('Tu email').fill(`\u200B${email}`)
  await page.getByLabel('Elige una contraseña').fill(password)
  const business = page.getByLabel('Nombre como negocio')
  await business.pressSequentially('Estudio ')
  // As when somebody looks something up in another window before typing on.
  await business.dispatchEvent('change')
  await business.pressSequentially(unique('Sol'))
  expect(await business.inputValue()).toContain('Estudio Sol')
  await page.getByLabel('Acepto los').check()
  await press(page, 'Registrarme')
  await page.waitForURL('**/completar-perfil-profesional')
  await testPage(server).signIn(email, password)
})

it('A login link with the address of another site does not lead there after the sign-in', async () => {
  const path = `/login?to=${encodeURIComponent('/\\stranger.example/landing')}`
  const page = await openPage({ path, expected: /404/ })
  const { origin } = new URL(page.url())
  await signIn(page, trainerEmails.laura, demoPassword)
  await page.waitForURL((url) => url.href.endsWith('stranger.example/landing'))
  expect(new URL(page.url()).origin).toBe(origin)
})

it('A trainer whose sign-up was interrupted can finish it later', async () => {
  const email = newEmail()
  await testPage(server).call('userSignup', email, password)
  const page = await open('/login')
  await signIn(page, email, password)
  await page.getByRole('link', { name: 'Soy entrenador' }).click()
  expect(await page.getByLabel('Tu email').inputValue()).toBe(email)
  await page.getByLabel('Elige una contraseña').fill(password)
  await page.getByLabel('Nombre como negocio').fill(unique('Gimnasio Peña'))
  await page.getByLabel('Acepto los').check()
  await page.getByRole('button', { name: 'Registrarme' }).click()
  await page.waitForURL('**/completar-perfil-profesional')
})

it('A trainer whose login has ended while the connection was down comes to the login page', async () => {
  const trainer = await testMember(server, 'professional', 'Ana')
  const page = await openAs(trainer, { address: server.address, path: '/clientes' })
  const lines: WebSocketRoute[] = []
  await page.routeWebSocket(/\/socket$/, async (line) => {
    if (lines.push(line) === 2) {
      await server.services.db.accounts.update(trainer.accountId, (account) => void (account.logins = []))
    }
    line.connectToServer()
  })
  await page.reload()
  await page.locator('#footerMobileId').waitFor()
  await lines[0]!.close()
  await page.waitForURL('**/login?to=/clientes')
  await page.getByText('Tu sesión se ha cerrado').waitFor()
  trainer.close()
})

it('Two people who are signed in in two tabs of one browser each get their own pictures', async () => {
  const trainer = await openPage({ path: '/login', width: 1280, kept: true })
  const client = await trainer.context().newPage()
  await client.goto('/login-clientes')
  await signIn(trainer, trainerEmails.laura, demoPassword)
  await trainer.waitForURL('**/home-profesional')
  // The photos of her clients, which no other account's key can fetch.
  await trainer.waitForFunction(() => {
    const all = [...document.querySelectorAll<HTMLImageElement>('img.avatar')]
    const faces = all.filter((face) => face.checkVisibility())
    return faces.length > 3 && faces.every(({ naturalWidth, src }) => naturalWidth > 0 && !src.startsWith('data:'))
  })
  await signIn(client, emailOf({ name: 'Marta' }), demoPassword)
  await client.waitForURL('**/dashboard-cliente')

  await client.waitForFunction(() => document.querySelector('img[src^="/files/Images/"]'))
  await trainer.getByRole('link', { name: 'Clientes', exact: true }).click()
  const photo = trainer.getByRole('row', { name: 'Javier' }).locator('img').first()
  await photo.waitFor()
  const fetchAnew = async (image: HTMLImageElement) => (await fetch(image.src, { cache: 'reload' })).status
  expect(await photo.evaluate(fetchAnew)).toBe(200)

  // The service worker of the client's app stores what she sees. It also gets the trainer's requests for pictures.
  const isKept = (address: string) =>
    client.evaluate(async (each) => !!(await caches.match(each, { ignoreVary: true })), address)
  await expect.poll(() => isKept('/dashboard-cliente')).toBe(true)
  expect(await trainer.evaluate(() => !!navigator.serviceWorker.controller)).toBe(true)
  expect(await photo.evaluate(fetchAnew)).toBe(200)
  expect(await isKept((await photo.getAttribute('src'))!)).toBe(false)
})

it('A trainer whose browser has deleted the key for files sees pictures once it has a new key', async () => {
  const page = await openAs({ email: trainerEmails.laura }, { path: '/clientes', width: 1280, kept: true })
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await page.context().clearCookies({ name: /^files-/ })
  await page.routeWebSocket(/\/socket$/, (line) => {
    const server = line.connectToServer()
    line.onMessage((text) => void setTimeout(() => server.send(text), text.includes('"fileKey"') ? 1000 : 0))
  })
  await page.reload()
  const photo = page.getByRole('row', { name: 'Javier' }).locator('img[src^="/files/"]').first()
  await expect.poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
})

it('The key for files is renewed each day, even if the connection lasts longer than the key', async () => {
  const page = await openAs({ email: trainerEmails.laura }, { path: '/clientes' })
  const hasKey = async () => (await page.context().cookies()).some(({ name }) => name.startsWith('files-'))
  await page.clock.install()
  await page.reload()
  await page.getByText('Javier').first().waitFor()
  await page.context().clearCookies({ name: /^files-/ })
  await page.clock.fastForward('24:00:00')
  await expect.poll(hasKey).toBe(true)
})

it('A login that ends while the page is closed leaves nothing of its account in the browser', async () => {
  const trainer = await testMember(server, 'professional', 'Ana')
  const page = await openAs(trainer, { address: server.address, path: '/clientes' })
  const kept = () => page.evaluate(() => localStorage.getItem('state.team-collaborators'))
  await expect.poll(kept).toBe('[]')
  trainer.close()
  await page.goto('about:blank')
  await server.services.db.accounts.update(trainer.accountId, (account) => void (account.logins = []))
  await page.goto('/clientes')
  await page.waitForURL('**/login?to=/clientes')
  expect(await kept()).toBeNull()
})

it('A trainer whose login ends while his first screen is loading comes to the login page', async () => {
  const trainer = await testMember(server, 'professional', 'Ana')
  const page = await openAs(trainer, { address: server.address, path: '/privacy-policy' })
  let bring = () => {}
  const brought = new Promise<void>((resolve) => (bring = resolve))
  await page.route(/assets\/(?!index-)[^/]+\.js$/, (route) => brought.then(() => route.continue()))
  await page.goto('/clientes', { waitUntil: 'commit' })
  await page.waitForTimeout(1000)
  trainer.close()
  await server.services.db.accounts.update(trainer.accountId, (account) => void (account.logins = []))
  await expect.poll(() => page.evaluate(() => localStorage.getItem('korvana-login'))).toBeNull()
  bring()
  await page.waitForURL('**/login?to=/clientes')
})

const android = 'Mozilla/5.0 (Linux; Android 15)'
it.each([
  { userAgent: android, trainersApp: true, goal: 'https://android.example/estudio' },
  { userAgent: android, trainersApp: false, goal: 'https://android.example/korvana' },
  {
    userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)',
    trainersApp: true,
    goal: 'https://ios.example/estudio',
  },
  { userAgent: 'Mozilla/5.0 (Windows Phone 10.0; Android 6.0.1)', trainersApp: true, goal: '/app-store' },
  { userAgent: 'Mozilla/5.0 (X11; Linux x86_64)', trainersApp: true, goal: '/login-clientes' },
])('The link to the app leads $userAgent to $goal', async ({ userAgent, trainersApp, goal }) => {
  const { email } = await owner()
  const { _id, personalData } = (await server.services.db.professionals.findOne({ 'personalData.email': email }))!
  if (trainersApp) {
    const linkToStores = { android: 'https://android.example/estudio', ios: 'https://ios.example/estudio' }
    await server.services.db.professionals
      .update(_id, (trainer) => void (trainer.personalData.linkToStores = linkToStores))
  }
  const page = await open('/login-clientes')
  await page.route(/^https:\/\/\w+\.example/, (route) => route.fulfill({ body: 'The store' }))
  await page.addInitScript((text) => Object.defineProperty(navigator, 'userAgent', { value: text }), userAgent)
  await page.goto(`${server.address}/app-store?subdomain=${personalData.subdomain}`)
  const place = () => page.url().replace(server.address, '').replace(/\?.*/, '')
  await expect.poll(place).toBe(goal)
  // Checked again a second later, because a device without a store is at its goal from the start.
  await page.waitForTimeout(1000)
  expect(place()).toBe(goal)
})
