import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { now } from '@/collections/types'
import { testStripe } from '../../server/payments/stripe'
import { button, crash, follow, press } from '../gestures'
import { browserTeam } from '../support'

/** Whatever somebody enters, and whichever way he is kept from saving it, he finds it again or has been asked. */

const stripe = await testStripe()
const { db, owner, client, insert, open } = await browserTeam({}, stripe.environment)

interface Editor {
  /** That of the `useDraft`. */
  file: string
  /** The owner's, unless another person is given. */
  path: string
  by?: { email: string }
  /** From the screen to the fields, also when a draft has come back. */
  open?(page: Page): Promise<unknown>
  field: string
  text?: string
  /** The button that leaves it, if there is any way out but its end. */
  leave?: 'Cerrar' | 'Cancelar' | 'Volver' | false
  /** Its dialog can be closed and opened again: only leaving the screen asks. */
  keeps?: boolean
  /** Of a larger screen: it has no way out of its own. */
  isPart?: boolean
}

const by = (...names: (string | RegExp)[]) => async (page: Page) => {
  for (const name of names) await button(page, name).first().click()
}

/** A link of the screen's menus, whether they are open or not. */
const to = (place: string) => (page: Page) => page.locator(`a[href="${place}"]`).first().dispatchEvent('click')

async function unfold(page: Page, section: string): Promise<void> {
  const head = button(page, section)
  if (await head.getAttribute('aria-expanded') === 'false') await head.click()
}

async function editPage(page: Page): Promise<void> {
  await page.locator('#landing-form').waitFor()
  if (!await page.locator('#saveLanding').isVisible()) await press(page, 'Personalizar página')
}

const openSettings = (page: Page) => page.getByRole('tab', { name: 'Configuración y ajustes' }).click()

const calendar = `/clientes/${client.id}/planificacion`
const file = `/clientes/${client.id}/informacion`
const evolution = `/clientes/${client.id}/evolucion`
await stripe.connect({ db, owner })
await owner.call('addAddonProduct', { name: 'Consulta', description: '', price: '30', visibleAllClients: 'true' })
await owner.call('addFormQuestions', { name: 'Hábitos', automatic: false, questions: [{ question: '¿Fumas?' }] })
await owner.call('addSessionVoucherToClient', client.id, { name: 'Bono', sessions: '3', expirationDate: '' })
const date = now()
await owner.call('sendInitialForm', client.id, { name: 'Salud', questions: [{ question: '¿Tomas algo?' }] })
const waiting = { completed: false, removed: false }
await insert('calEvents', { clientId: client.id, date, type: 'cardio', title: 'Correr', ...waiting })

const editors: Editor[] = [
  {
    file: 'ExerciseForm.vue', path: '/libreria/ejercicios', open: by('Añadir ejercicio'),
    field: '#viewExerciseModal #name',
  },
  { file: 'workoutDraft.ts', path: '/libreria/workouts', open: by('Añadir workout'), field: '#nameWorkout' },
  {
    file: 'ProgramForm.vue', path: '/libreria/programas', open: by('Añadir programa'), field: '#programName',
    leave: 'Cancelar',
  },
  {
    file: 'ProgramTaskForm.vue', path: '/libreria/programas/new', field: '#cardioTextInput',
    async open(page) {
      await press(page, 'Añadir nuevo al día 2')
      await unfold(page, 'Cardio')
    },
  },
  {
    file: 'NewTaskForm.vue', path: calendar, field: '#cardioTextInput',
    async open(page) {
      await page.locator('#newEventClient').click()
      await unfold(page, 'Cardio')
    },
  },
  {
    file: 'EventDateForm.vue', path: calendar, field: '#datetimepickercalEvent', text: '2031-05-06',
    async open(page) {
      await page.locator('.calendar-entry', { hasText: 'Correr' }).click()
      await press(page, 'Editar Fecha')
    },
  },
  {
    file: 'SessionForm.vue', path: '/sesiones-directo', open: by('Añadir nueva sesión'), field: '#sessionTittleInput',
  },
  {
    file: 'EventForm.vue', path: '/home-profesional/next-task', open: by('Añadir nueva tarea', /^Crear Evento/),
    field: '#profCustomEventTittleInput',
  },
  {
    file: 'RecipeForm.vue', path: '/libreria/recetas', open: by('Añadir receta'), field: '#formRecipe #name',
  },
  {
    file: 'PlanEditor.vue', path: '/libreria/nutricion', open: by('+ Crear nuevo'), field: '#nameNutritionPlan',
    leave: 'Cancelar',
  },
  {
    file: 'newCustomEventClient.vue', by: client, path: '/dashboard-cliente', field: '#title', leave: 'Volver',
    open: (page) => page.getByLabel('Registrar actividad física').click(),
  },
  {
    file: 'CardioResultForm.vue', by: client, path: '/dashboard-cliente', open: by('Cardio'), field: '#comments',
    leave: 'Volver',
  },
  {
    file: 'CheckForm.vue', by: client, path: '/metricas', field: '#dateNewStats', text: '2021-03-05', leave: 'Volver',
    open: (page) => follow(page, 'Añadir medidas'),
  },
  {
    file: 'PhotoForm.vue', by: client, path: '/fotos-progreso', field: '#dateNewPhotos', text: '2021-03-05',
    leave: 'Volver', open: (page) => page.locator('[href="/agregar-fotos"]').first().click(),
  },
  {
    file: 'ProfileForm.vue', by: client, path: '/opciones-cliente', field: '#updateAccount #name', leave: 'Volver',
    open: (page) => page.locator('[href="/editar-perfil"]').first().click(),
  },
  {
    file: 'Questionnaire.vue', by: client, path: '/dashboard-cliente', open: by('Completar'),
    field: '#questionnaire textarea', leave: 'Volver',
  },
  {
    file: 'VoucherForm.vue', path: file, field: '#newVoucherName',
    async open(page) {
      await page.getByRole('tab', { name: 'Plan y productos' }).click()
      await press(page, '+ Añadir bono')
    },
  },
  {
    file: 'RedeemVoucherForm.vue', path: file, field: '#textAreaComment',
    async open(page) {
      await page.getByRole('tab', { name: 'Plan y productos' }).click()
      await page.locator('.sumSessionVoucher').click()
    },
  },
  {
    file: 'FormToFillIn.vue', path: file, field: '#viewFormsModal textarea',
    async open(page) {
      await press(page, 'Mostrar')
      if (!await page.locator('#viewFormsModal textarea').isVisible()) await press(page, 'Rellenar')
    },
  },
  {
    file: 'editClientProfileModal.vue', path: file, open: by('Editar'), field: '#updateAccount #notes', keeps: true,
  },
  {
    file: 'newClientModal.vue', path: '/clientes', open: by(/Añadir nuevo cliente/), field: '#insertClient #name',
    keeps: true,
  },
  {
    file: 'newMetricModal.vue', path: evolution, open: by('Añadir nueva métrica'), field: '#formNewMetric #name',
    keeps: true,
  },
  {
    file: 'NotesForm.vue', path: evolution, field: '#goalText', isPart: true,
    async open(page) {
      await press(page, 'Añadir notas de cliente')
      await press(page.locator('#clientNotes'), 'Editar')
    },
  },
  {
    file: 'FormTemplateEditor.vue', path: '/libreria/formulario-inicial', open: by('Añadir formulario'),
    field: '#formName',
  },
  {
    file: 'DocumentForm.vue', path: '/libreria/documentos', open: by('Añadir documento'), field: '#name',
    leave: 'Cancelar',
  },
  {
    file: 'VideoForm.vue', path: '/libreria/sesiones-en-video', open: by('Añadir sesión'),
    field: '#formVideoSession #name',
  },
  {
    file: 'FoodForm.vue', path: '/libreria/alimentos', open: by('Añadir alimento'), field: '#foodName',
  },
  {
    file: 'messageToAllClientsModal.vue', path: '/chat', field: '#contentMssgToAll', keeps: true,
    open: by('Enviar mensaje a todos los clientes'),
  },
  {
    file: 'newCollaboratorModal.vue', path: '/equipo', open: by('Añadir miembro'), field: '#insertCollaborator #name',
    keeps: true,
  },
  {
    file: 'newPlanModal.vue', path: '/planes', open: by('Crear plan'), field: '#newPlanModal textarea', keeps: true,
  },
  {
    file: 'newAddonModal.vue', path: '/productos', open: by('Crear producto'), field: '#newAddonModal textarea',
    keeps: true,
  },
  {
    file: 'newCouponModal.vue', path: '/cupones', open: by('Crear cupón'), field: '#newCouponModal input >> nth=0',
    keeps: true,
  },
  { file: 'PublicProfileForm.vue', path: '/editar-perfil-profesional', field: '#description', isPart: true },
  {
    file: 'PreferenceSettings.vue', path: '/editar-perfil-profesional', field: '#welcomeMsginput', isPart: true,
    open: openSettings,
  },
  {
    file: 'NewMetricForm.vue', path: '/editar-perfil-profesional', field: '#metricName', isPart: true,
    open: openSettings,
  },
  { file: 'WholeProfileForm.vue', path: '/editar-perfil-profesional-old', field: '#description', isPart: true },
  { file: 'LandingEditor.vue', path: '/landing-personalizacion', field: '#h1', isPart: true, open: editPage },
  { file: 'NewColumn.vue', path: '/landing-personalizacion', field: '#planName', isPart: true, open: editPage },
  { file: 'completeProfileProfessionals.vue', path: '/completar-perfil-profesional', field: '#name', leave: false },
]

test.each(editors)('$file', async (editor) => {
  const { by = owner, path, open: begin = async () => {}, field, text = 'A medias' } = editor
  const { leave, keeps, isPart } = editor
  const lost = await open(by, path, { width: 1280 })
  await begin(lost)
  const before = await lost.locator(field).inputValue()
  await lost.locator(field).fill(text)
  // The rhythm of writing to the device.
  await lost.waitForTimeout(400)
  await crash(lost)

  const page = await lost.context().newPage()
  const typed = page.locator(field)
  await page.goto(path)
  await begin(page)
  await page.getByText('Aquí tienes lo que dejaste sin guardar.').waitFor()
  expect(await typed.inputValue()).toBe(text)
  if (leave === false) {
    await press(page, 'Empezar de nuevo')
    return expect(await typed.inputValue()).toBe(before)
  }

  const goBack = () => page.evaluate(() => history.back())
  const leaveScreen = () => to(path === '/chat' ? '/clientes' : '/chat')(page)
  await (isPart ? leaveScreen() : goBack())
  await (keeps ? begin(page) : press(page, 'Seguir editando'))
  expect(await typed.inputValue()).toBe(text)

  const dialog = page.locator('.modal.show').last()
  if (!isPart) await (leave ? button(page, leave) : button(dialog, 'Cerrar')).click()
  if (isPart || keeps) await leaveScreen()
  await press(page, 'Descartar')
  await typed.waitFor({ state: 'hidden' })
  if (isPart || keeps) await goBack()
  await begin(page)
  expect(await typed.inputValue()).toBe(before)
})

// Nothing is typed into this one.
test('PicturesForm.vue', async () => {
  const path = '/editar-perfil-profesional'
  const lost = await open(owner, path, { width: 1280 })
  await lost.setInputFiles('#fileInputPhoto', 'public/img/tansformation5_2.jpg')
  await lost.getByRole('progressbar', { name: 'Subiendo' }).waitFor({ state: 'detached' })
  await lost.waitForTimeout(400)
  await crash(lost)

  const page = await lost.context().newPage()
  await page.goto(path)
  await page.getByText('Aquí tienes lo que dejaste sin guardar.').waitFor()
  await to('/chat')(page)
  await press(page, 'Descartar')
  await page.waitForURL('**/chat')
})

test('every editor is in the table', () => {
  const files = readdirSync('client', { recursive: true, encoding: 'utf8' }).filter((file) => /\.(ts|vue)$/.test(file))
  const users = files.filter((file) =>
    /import \{[^}]*\buseDraft\b[^}]*\} from '[^']*drafts\/useDraft'/.test(readFileSync(join('client', file), 'utf8')))
  const tried = [...editors.map(({ file }) => file), 'PicturesForm.vue']
  expect(tried.sort()).toEqual(users.map((file) => basename(file)).sort())
})
