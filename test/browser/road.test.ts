import dayjs from 'dayjs'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { testCards, testStripe } from '../server/payments/stripe'
import { startTestServer } from '../server/support'
import { answer, fillAccount, password } from './clients/wizard'
import { follow, press, sees } from './gestures'
import { payWith } from './payments/cardPage'
import { type Interference, keepsNothing } from './somebodysOwn'
import { openPage, signIn } from './support'

/** From an empty database to a client who trains, by the screens alone: Hugo on his computer, Nora on her phone. */

const stripe = await testStripe('discreet')
// Started like a real server, so that it has the catalogues of exercises and foods.
const server = await startTestServer({ page: 'build/page', idle: false }, stripe.environment)
await stripe.events.sendTo(`${server.address}/api/stripe`)
afterAll(() => server.close())

const lavender = '#A159FF'
/** For everything that is planned, so that it is not past if midnight passes during the test. */
const tomorrow = dayjs().add(1, 'day')

it('A trainer opens his studio, wins a client, and sees all that she does as she does it', async () => {
  const hugo = await arrive('/login', 1280, 'studio')
  await signsUp(hugo)
  await tellsWhoHeIsAndChoosesHisBrand(hugo)
  await connectsPayments(hugo)

  // After the payment service, his page is never loaded again until the end.
  const loadedAnew: string[] = []
  hugo.on('domcontentloaded', () => loadedAnew.push(hugo.url()))
  await makesAPlan(hugo)
  const hisPage = await offersItOnHisPage(hugo)

  const nora = await arrive(hisPage, 390, 'first client')
  await paysAndBecomesHisClient(nora, hugo)
  await entersHisApp(nora)

  await writesAnExercise(hugo)
  await writesAWorkout(hugo)
  await plansTheWorkout(hugo, nora)
  await plansADiet(hugo)
  await opensASession(hugo)

  await booksTheSession(nora, hugo)
  await logsTheWorkout(nora, hugo)
  await readsTheDiet(nora)
  await measuresHerself(nora, hugo)
  await writesToHim(nora, hugo)

  expect(loadedAnew).toEqual([])
}, 240_000)

async function signsUp(hugo: Page) {
  await follow(hugo, 'Regístrate')
  await fill(hugo, {
    'Tu email': 'hugo@example.com',
    'Elige una contraseña': password,
    'Nombre como negocio': 'Estudio Norte',
  })
  await hugo.getByLabel('Acepto los').check()
  await press(hugo, 'Registrarme')
  await sees(hugo, 'Cuentanos más sobre ti')
}

async function tellsWhoHeIsAndChoosesHisBrand(hugo: Page) {
  await hugo.getByLabel('¿Cúantos clientes').selectOption('Aún no tengo clientes')
  await hugo.getByLabel('¿Tipo de servicios?').selectOption('Ambos')
  await fill(hugo, { Nombre: 'Hugo', Apellidos: 'Prieto' })
  await press(hugo, 'Continuar')
  await sees(hugo, 'foto con tu mejor sonrisa')
  await press(hugo, 'Continuar')
  await hugo.getByLabel('Seleccionar logo').setInputFiles('server/demo/pictures/logo-vidal.png')
  await hugo.getByRole('radio', { name: 'Lavanda' }).check()
  await press(hugo, 'Continuar')
  await fill(hugo, { 'Teléfono': '600 123 456', 'Fecha de nacimiento': '1987-03-21' })
  await press(hugo, 'Finalizar')
  await sees(hugo, 'Aún no tienes clientes reales')
  await wearsHisBrand(hugo)
}

async function connectsPayments(hugo: Page) {
  await follow(hugo, 'Pagos y planes')
  await hugo.getByText('Crea aqui tu cuenta de pagos').click()
  await follow(hugo, 'Crear la cuenta')
  // A browser that stores nothing loses the login with each page that it loads.
  if (keepsNothing('studio')) await signIn(hugo, 'hugo@example.com', password)
  await sees(hugo, 'No hay transacciones que mostrar')
  await hugo.waitForLoadState()
}

async function makesAPlan(hugo: Page) {
  await follow(hugo, 'Planes de suscripción')
  await press(hugo, 'Crear plan')
  await fill(hugo, { 'Nombre del plan': 'Online', 'Descripción': 'Con dieta', 'Precio': '49', 'Perodicidad': '1' })
  await press(hugo, 'Confirmar')
  await sees(hugo, 'de un total de 1 planes')
}

async function offersItOnHisPage(hugo: Page): Promise<string> {
  await press(hugo, 'Hugo')
  await hugo.getByRole('menuitem', { name: 'Mi página web' }).click()
  await press(hugo, 'Personalizar página')
  await hugo.getByLabel('Selecciona un plan').selectOption('Online -- 49€ cada mes')
  await fill(hugo, { 'Titular': 'Fuerte todo el año', 'Nombre del plan': 'Online', 'Característica 1': 'Chat diario' })
  await press(hugo, 'Añadir')
  await press(hugo, 'Guardar')
  return String(await hugo.getByRole('link', { name: 'Ir a la página' }).getAttribute('href'))
}

async function paysAndBecomesHisClient(nora: Page, hugo: Page) {
  await follow(hugo, 'Clientes')
  await sees(hugo, 'Aún no tienes clientes reales')

  await sees(nora, 'Fuerte todo el año')
  await wearsHisBrand(nora)
  await follow(nora, 'Quiero 1 mes')
  await fillAccount(nora, 'nora@example.com')
  await answer(nora)
  await press(nora, 'Finalizar')
  await payWith(nora, testCards.pays)
  await sees(nora, 'Plan: Online')

  await hugo.getByRole('row', { name: 'Nora Gil Online Activo' }).waitFor()
  await follow(hugo, 'Pagos y planes')
  await follow(hugo, 'Ventas')
  await hugo.getByRole('row', { name: /49 € Correcto .*Nora Gil/ }).waitFor()
}

async function entersHisApp(nora: Page) {
  await follow(nora, 'Entrar en mi cuenta')
  await expect.poll(() => nora.getByLabel('Nombre de usuario o email').inputValue()).toBe('nora@example.com')
  expect(nora.url()).not.toContain('nora')
  await wearsHisColour(nora)
  await signIn(nora, 'nora@example.com', password)
  await sees(nora, 'No tienes próximas planificaciones')
  await wearsHisBrand(nora)
}

async function writesAnExercise(hugo: Page) {
  await follow(hugo, 'Librería')
  await press(hugo, 'Añadir ejercicio')
  await fill(hugo, { 'Nombre del ejercicio': 'Sentadilla con pausa' })
  await press(hugo, 'Guardar')
}

async function writesAWorkout(hugo: Page) {
  await follow(hugo, 'Workouts')
  await press(hugo, 'Crear el primero')
  await fill(hugo, { 'Nombre del workout': 'Pierna', 'Busca ejercicios': 'con pausa' })
  await press(hugo, 'Añadir Sentadilla con pausa')
  await hugo.getByRole('spinbutton', { name: 'Series' }).fill('3')
  await press(hugo, 'Crear')
}

async function plansTheWorkout(hugo: Page, nora: Page) {
  await opensHerFile(hugo)
  await press(hugo, '+ Agregar nueva tarea')
  await hugo.getByRole('textbox', { name: 'Fecha' }).fill(tomorrow.format('YYYY-MM-DD'))
  await press(hugo, 'Workout')
  await hugo.getByRole('radio', { name: 'Pierna' }).check()
  await press(hugo, 'Guardar')

  await sees(nora, 'Sentadilla con pausa')
}

async function plansADiet(hugo: Page) {
  await follow(hugo, 'Nutrición')
  await follow(hugo, 'Añadir nuevo plan')
  await press(hugo, 'Añadir plan desde cero')
  await fill(hugo, { 'Nombre del plan': 'Volumen' })
  await press(hugo, 'Añadir alimentos')
  await hugo.getByPlaceholder('Busca alimentos por nombre').fill('platano')
  await press(hugo, 'Añadir Plátano')
  await fill(hugo, { 'Gramos de Plátano': '120' })
  await press(hugo, 'Guardar')
  await hugo.getByRole('tab', { name: 'Volumen' }).waitFor()
}

async function opensASession(hugo: Page) {
  await follow(hugo, 'Inicio')
  await press(hugo, 'Añadir nueva tarea')
  await hugo.getByRole('button', { name: /^Crear Sesión/ }).click()
  await hugo.getByLabel('Hacer directo').check()
  await hugo.getByLabel('Reservable').selectOption({ label: 'Si' })
  await fill(hugo, {
    'Título de la sesión': 'Movilidad',
    'Fecha': tomorrow.format('YYYY-MM-DD'),
    'Hora': '18:00',
    'Duración': '00:45',
    'Límite de plazas': '5',
  })
  await press(hugo, 'Crear sesión')
  await hugo.locator('.agenda-row', { hasText: 'Movilidad' }).waitFor()
}

async function booksTheSession(nora: Page, hugo: Page) {
  await tab(nora, 'Más')
  await follow(nora, 'Reserva de sesiones')
  await nora.getByRole('button', { name: 'Movilidad' }).click()
  await press(nora, 'Reservar')
  await nora.getByRole('button', { name: /Movilidad.*Reservada/ }).waitFor()
  await press(nora, 'Volver')

  await hugo.locator('.agenda-row', { hasText: /Movilidad.*18:00.*Nora Gil/ }).waitFor()
}

async function logsTheWorkout(nora: Page, hugo: Page) {
  await tab(nora, 'Agenda')
  await press(nora, 'Pierna')
  await press(nora, 'Entrenar ya')
  await press(nora, 'Insertar pesos')
  await fill(nora, { 'Set 1: repeticiones': '10', 'Set 1: peso': '40' })
  await press(nora, 'Completado')
  await press(nora, 'Terminar entrenamiento')
  await nora.getByRole('radio', { name: '8' }).check()
  await nora.getByRole('dialog').getByRole('button', { name: 'Guardar' }).click()

  await sees(hugo, 'completó el workout: Pierna')
  await opensHerFile(hugo)
  await turnsToTomorrow(hugo)
  await hugo.getByText('Pierna', { exact: true }).click()
  await sees(hugo, '8 / 10')
  await sees(hugo, '10 x 40kg')
  await press(hugo, 'Cerrar')
}

async function readsTheDiet(nora: Page) {
  await tab(nora, 'Nutrición')
  await press(nora, /^Volumen/)
  await nora.getByRole('listitem').filter({ hasText: /120 g\s*Plátano/ }).waitFor()
  await press(nora, 'Volver')
}

async function measuresHerself(nora: Page, hugo: Page) {
  await follow(hugo, 'Evolución')
  await sees(hugo, 'Peso corporal actual: 80.6 kg')

  await tab(nora, 'Métricas')
  await follow(nora, 'Añadir medidas')
  await nora.getByRole('textbox', { name: 'Peso corporal' }).fill('79,4')
  await press(nora, 'Guardar')

  await sees(hugo, 'Peso corporal actual: 79.4 kg')
}

async function writesToHim(nora: Page, hugo: Page) {
  await hugo.getByRole('banner').getByRole('link', { name: 'Chat' }).click()
  await sees(hugo, 'Aún no tienes conversaciones')

  await tab(nora, 'Chat')
  await write(nora, '¡Hecho! ¿Subo el peso?')

  await hugo.getByRole('button', { name: /Nora Gil.*¿Subo el peso\?.*Sin leer/ }).click()
  await write(hugo, 'Dos kilos más.')
  await nora.locator('.message', { hasText: 'Dos kilos más.' }).waitFor()
}

/** Opens the page in the browser of a new person. */
const arrive = (path: string, width: number, own: Interference) =>
  openPage({ address: server.address, path, width, own })

const wearsHisColour = (page: Page) =>
  expect.poll(() => page.evaluate(() => getComputedStyle(document.body).getPropertyValue('--brand'))).toBe(lavender)

async function wearsHisBrand(page: Page) {
  await wearsHisColour(page)
  const logo = page.locator('img.brand-logo[src^="/files/"]:visible')
  await expect.poll(() => logo.evaluate((picture: HTMLImageElement) => picture.naturalWidth)).toBeGreaterThan(0)
}

async function opensHerFile(hugo: Page) {
  await follow(hugo, 'Clientes')
  await hugo.getByRole('table').getByRole('link', { name: 'Nora Gil', exact: true }).click()
}

/** Turns to the next month if tomorrow is not on the calendar, as on the last day of some months. */
async function turnsToTomorrow(hugo: Page) {
  await hugo.getByRole('row', { name: 'Semana' }).first().waitFor()
  const name = new RegExp(`^${tomorrow.toDate().toLocaleDateString('es', { dateStyle: 'long' })}`)
  if (!await hugo.getByRole('cell', { name }).count()) await press(hugo, 'Mes siguiente')
}

async function fill(page: Page, fields: Record<string, string>) {
  for (const [label, text] of Object.entries(fields)) {
    await page.getByLabel(label).and(page.locator(':is(input, textarea):visible')).last().fill(text)
  }
}

async function write(page: Page, text: string) {
  await page.getByPlaceholder('Escribe aquí...').fill(text)
  await page.getByPlaceholder('Escribe aquí...').press('Enter')
}

const tab = (page: Page, name: string) => page.getByRole('navigation', { name: 'Menú' }).getByText(name).click()
