import type { Page } from 'playwright-core'
import { now } from '@/collections/types'
import { testStripe } from '../../../server/payments/stripe'
import { button, follow, press } from '../../gestures'
import { browserTeam } from '../../support'

/** Wherever somebody enters something, and the way there: each fate that can befall it takes them all. */

const stripe = await testStripe()
export const team = await browserTeam({}, stripe.environment)
const { db, owner, client, insert } = team

export interface Editor {
  /** That of the `useDraft`. */
  file: string
  /** The owner's, unless another person is given. */
  path: string
  by?: typeof team.owner | typeof team.client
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
  /** It opens on a stored record, into which others write too: what they have written is not replaced unasked. */
  isShared?: boolean
  /** What the form asks for besides the fields that it marks. */
  complete?(page: Page): Promise<unknown>
  /** Sends it, where a press on the form's button is not enough. What only fills another editor is not sent. */
  send?: ((page: Page) => Promise<unknown>) | false
  /** Its screen can do nothing without the answer. */
  waits?: boolean
}

const by = (...names: (string | RegExp)[]) => async (page: Page) => {
  for (const name of names) await button(page, name).first().click()
}

/** A link of the screen's menus, whether they are open or not. */
export const to = (place: string) => (page: Page) => page.locator(`a[href="${place}"]`).first().dispatchEvent('click')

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
const weight = { id: 'weight', name: 'Peso', unit: 'kg' }
await db.clients.update(client.id, ({ evolution }) => void evolution.metrics.push(weight))
await stripe.connect({ db, owner })
await owner.call('addAddonProduct', { name: 'Consulta', description: '', price: '30', visibleAllClients: 'true' })
await owner.call('addFormQuestions', { name: 'Hábitos', automatic: false, questions: [{ question: '¿Fumas?' }] })
await owner.call('addSessionVoucherToClient', client.id, { name: 'Bono', sessions: '3', expirationDate: '' })
const date = now()
await owner.call('sendInitialForm', client.id, { name: 'Salud', questions: [{ question: '¿Tomas algo?' }] })
await db.clients.update(client.id, ({ subscriptionData }) => void subscriptionData.collaboratorId!.push(owner.id))
const waiting = { completed: false, removed: false }
await insert('calEvents', { clientId: client.id, date, type: 'cardio', title: 'Correr', ...waiting })

export const editors: Editor[] = [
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
    send: false,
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
      await page.locator('.calendar-entry', { hasText: 'Correr' }).first().click()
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
    complete: (page) => page.getByLabel('Peso').first().fill('60'),
  },
  {
    file: 'PhotoForm.vue', by: client, path: '/fotos-progreso', field: '#dateNewPhotos', text: '2021-03-05',
    leave: 'Volver', open: (page) => page.locator('[href="/agregar-fotos"]').first().click(),
    async complete(page) {
      const sent = page.waitForResponse(/\/files\/uploads/)
      await page.setInputFiles('#fileInputFront', 'public/img/tansformation5_2.jpg')
      await sent
    },
  },
  {
    file: 'ProfileForm.vue', by: client, path: '/opciones-cliente', field: '#updateAccount #notes', leave: 'Volver',
    isShared: true,
    open: (page) => page.locator('[href="/editar-perfil"]').first().click(),
  },
  {
    file: 'Questionnaire.vue', by: client, path: '/dashboard-cliente', open: by('Completar'),
    field: '#questionnaire textarea', leave: 'Volver',
    send: by('Guardar', 'Si, enviar'),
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
      await page.locator('.sumSessionVoucher').first().click()
    },
  },
  {
    file: 'FormToFillIn.vue', path: file, field: '#viewFormsModal textarea',
    async open(page) {
      await press(page, 'Mostrar')
      if (!await page.locator('#viewFormsModal textarea').isVisible()) await press(page, 'Rellenar')
    },
    send: by('Guardar', 'Si, enviar'),
  },
  {
    file: 'ClientProfileForm.vue', path: file, open: by('Editar'), field: '#updateAccount #notes', isShared: true,
  },
  {
    file: 'newClientModal.vue', path: '/clientes', open: by(/Añadir nuevo cliente/), field: '#insertClient #name',
    keeps: true, waits: true,
  },
  {
    file: 'newMetricModal.vue', path: evolution, open: by('Añadir nueva métrica'), field: '#formNewMetric #name',
    keeps: true,
  },
  {
    file: 'NotesForm.vue', path: evolution, field: '#goalText', isPart: true, isShared: true,
    async open(page) {
      if (!await page.locator('#clientNotes').isVisible()) await by(/notas de cliente/i)(page)
      await press(page.locator('#clientNotes'), 'Editar')
    },
  },
  {
    file: 'GoalForm.vue', path: evolution, field: '#metricGoal', text: '70', isPart: true, isShared: true,
    open: (page) => press(page.locator('.metric-panel'), 'Editar'),
  },
  {
    file: 'FormTemplateEditor.vue', path: '/libreria/formulario-inicial', open: by('Añadir formulario'),
    field: '#formName',
  },
  {
    file: 'DocumentForm.vue', path: '/libreria/documentos', open: by('Añadir documento'), field: '#name',
    leave: 'Cancelar', waits: true,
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
    file: 'newPlanModal.vue', path: '/planes', open: by('Crear plan'), field: '#newPlanModal textarea',
    keeps: true, waits: true,
  },
  {
    file: 'newAddonModal.vue', path: '/productos', open: by('Crear producto'), field: '#newAddonModal textarea',
    keeps: true,
  },
  {
    file: 'newCouponModal.vue', path: '/cupones', open: by('Crear cupón'), field: '#newCouponModal input >> nth=0',
    text: 'MITAD', keeps: true, waits: true,
  },
  {
    file: 'PlacesForm.vue', path: '/pagos', field: '#maxActiveClients', text: '25', isPart: true,
    open: by('Modificar límite de plazas'),
  },
  {
    file: 'PublicProfileForm.vue', path: '/editar-perfil-profesional', field: '#description', isPart: true,
    isShared: true,
  },
  {
    file: 'ThemeForm.vue', path: '/editar-perfil-profesional', field: '#colorText', text: '#112233', isPart: true,
    open: (page) => page.getByText('Crea tu propio tema').click(),
  },
  {
    file: 'PixelSettings.vue', path: '/editar-perfil-profesional', field: '#inputPixelAds', text: '123456',
    isPart: true,
    open: (page) => page.getByRole('tab', { name: 'Mis plataformas' }).click(),
  },
  {
    file: 'PreferenceSettings.vue', path: '/editar-perfil-profesional', field: '#welcomeMsginput', isPart: true,
    isShared: true,
    open: openSettings,
  },
  {
    file: 'NewMetricForm.vue', path: '/editar-perfil-profesional', field: '#metricName', isPart: true,
    open: openSettings,
  },
  {
    file: 'WholeProfileForm.vue', path: '/editar-perfil-profesional-old', field: '#description', isPart: true,
    isShared: true,
  },
  { file: 'LandingEditor.vue', path: '/landing-personalizacion', field: '#h1', isPart: true, open: editPage },
  {
    file: 'NewColumn.vue', path: '/landing-personalizacion', field: '#planName', isPart: true,
    open: editPage, send: false,
  },
  {
    file: 'completeProfileProfessionals.vue', path: '/completar-perfil-profesional', field: '#name',
    leave: false, send: false,
  },
]
