import type { Page } from 'playwright-core'
import { afterAll, vi } from 'vitest'
import { midnight } from '@/server/demo/days'
import { testStripe } from '../../../server/payments/stripe'
import { button, follow, press } from '../../gestures'
import { browserTeam } from '../../support'

/** All editors in which people enter something, and how to open and send them. The tests beside this run for each. */

const stripe = await testStripe('discreet')
export const team = await browserTeam({}, stripe.environment)
const { db, owner, client, insert } = team

// The next file needs its own team, and methods without the wrappers of `sending.ts`.
afterAll(() => void vi.resetModules())

/** The stored record that an editor changes, for tests in which others change it at the same time. */
export interface Shared {
  /** Opens the record with this text from the screen. Missing if there is only one such record. */
  open?(page: Page, text: string): Promise<unknown>
  /** Deletes the record from another device. Missing for parts of a person's record, which go only with the person. */
  remove?(id: string): Promise<unknown>
}

export interface Editor {
  /** The file that calls `useDraft`. */
  file: string
  /** The path of the screen, which the owner opens unless `by` is given. */
  path: string
  by?: typeof team.owner | typeof team.client
  /** Opens the editor from the screen, even when there is a draft. */
  open?(page: Page): Promise<unknown>
  field: string
  text?: string
  /** The button that closes the editor, if not the cross of a dialog. `false` if the editor can only be completed. */
  leave?: 'Cerrar' | 'Cancelar' | 'Volver' | false
  /** True if the dialog keeps its content when it is closed, so that only leaving the screen asks. */
  keeps?: boolean
  /** True for a part of a larger screen, which has no button to close it. */
  isPart?: boolean
  /** The record, if others can change it too, or the reason why they cannot. */
  shared: Shared | string
  /** Deletes the new record from the screen, even before it was sent: the page shows it at once. */
  remove?(page: Page, text: string): Promise<unknown>
  /** Fills in what the form needs besides the fields that it marks as required. */
  complete?(page: Page): Promise<unknown>
  /** Sends the form, if a press on its button is not enough. `false` for an editor that only fills in another one. */
  send?: ((page: Page) => Promise<unknown>) | false
  /** True if the screen cannot go on without the answer. */
  waits?: boolean
  /** The button that closes the message after a save. */
  answer?: string
  /** True if the editor cannot be opened again after it was sent. */
  isOnce?: boolean
  /** True if the editor starts with the last values on purpose. */
  remembers?: boolean
}

const by = (...names: (string | RegExp)[]) => async (page: Page) => {
  for (const name of names) await button(page, name).first().click()
}

/** Follows a link of the screen's menus, even if they are closed. */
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

/** Presses the text on the screen, and then these buttons. */
const named = (...names: string[]) => async (page: Page, text: string) => {
  await page.getByText(text, { exact: true }).first().click()
  await by(...names)(page)
}

/** Chooses an entry in the menu of a list's row, and then presses these buttons. */
const choose = (entry: string, ...names: string[]) => async (page: Page, text: string) => {
  await button(page, `Acciones: ${text}`).first().click()
  await page.getByRole('menuitem', { name: entry }).click()
  await by(...names)(page)
}

type Removal = 'removeExercise' | 'removeWorkout' | 'removeProgram' | 'removeRecipe' | 'removeNutritionPlan'
  | 'removeDoc' | 'removeVideoSession' | 'removeFood' | 'daleteAddonProduct' | 'updateRemovedPlanField'
  | 'deleteCalEventProf' | 'deleteMeeting'
const listed = (removal: Removal, open = named()): Shared => ({ open, remove: (id) => owner.call(removal, id) })

/** A part of a person's record, of which there is only one. */
export const ofPerson: Shared = {}
const onlyNew = 'This editor only creates new records.'
const inAnother = 'Another editor saves these fields.'
const oneChoice = 'This editor replaces a choice, and no text.'
const answeredOnce = 'The first answer counts.'

const calendar = `/clientes/${client.id}/planificacion`
const file = `/clientes/${client.id}/informacion`
const evolution = `/clientes/${client.id}/evolucion`
const weight = { id: 'weight', name: 'Peso', unit: 'kg' }
await db.clients.update(client.id, ({ evolution }) => void evolution.metrics.push(weight))
await stripe.connect({ db, owner })
await owner.call('addAddonProduct', { name: 'Consulta', description: '', price: '30', visibleAllClients: 'true' })
await owner.call('addFormQuestions', { name: 'Hábitos', automatic: false, questions: [{ question: '¿Fumas?' }] })
await owner.call('addVideoSessionPrivate', {
  name: 'Estiramientos', url: 'https://youtu.be/dQw4w9WgXcQ', description: '', tags: [], visibility: -1,
})
await owner.call('addSessionVoucherToClient', client.id, { name: 'Bono', sessions: '3', expirationDate: '' })
await owner.call('sendInitialForm', client.id, { name: 'Salud', questions: [{ question: '¿Tomas algo?' }] })
await db.clients.update(client.id, ({ subscriptionData }) => void subscriptionData.collaboratorId!.push(owner.id))
const waiting = { completed: false, removed: false }
await insert('calEvents', { clientId: client.id, date: midnight(0), type: 'cardio', title: 'Correr', ...waiting })

export const editors: Editor[] = [
  {
    file: 'ExerciseForm.vue', path: '/libreria/ejercicios', open: by('Añadir ejercicio'),
    field: '#viewExerciseModal #name',
    shared: listed('removeExercise'),
  },
  {
    file: 'workoutDraft.ts', path: '/libreria/workouts', open: by('Añadir workout'), field: '#nameWorkout',
    shared: listed('removeWorkout'),
    remove: choose('Eliminar', 'Si, eliminar'),
  },
  {
    file: 'ProgramForm.vue', path: '/libreria/programas', open: by('Añadir programa'), field: '#programName',
    leave: 'Cancelar',
    shared: listed('removeProgram'),
    remove: choose('Eliminar', 'Si, eliminar'),
  },
  {
    file: 'ProgramTaskForm.vue', path: '/libreria/programas/new', field: '#cardioTextInput',
    async open(page) {
      await press(page, 'Añadir nuevo al día 2')
      await unfold(page, 'Cardio')
    },
    send: false,
    shared: inAnother,
  },
  {
    file: 'NewTaskForm.vue', path: calendar, field: '#cardioTextInput',
    async open(page) {
      await page.locator('#newEventClient').click()
      await unfold(page, 'Cardio')
    },
    remembers: true,
    shared: onlyNew,
  },
  {
    file: 'EventDateForm.vue', path: calendar, field: '#datetimepickercalEvent', text: '2031-05-06',
    async open(page) {
      await page.locator('.calendar-entry', { hasText: 'Correr' }).first().click()
      await press(page, 'Editar Fecha')
    },
    isOnce: true,
    shared: oneChoice,
  },
  {
    file: 'SessionForm.vue', path: '/sesiones-directo', open: by('Añadir nueva sesión'), field: '#sessionTittleInput',
    shared: listed('deleteMeeting', named('Editar')),
  },
  {
    file: 'EventForm.vue', path: '/home-profesional/next-task', open: by('Añadir nueva tarea', /^Crear Evento/),
    field: '#profCustomEventTittleInput',
    shared: listed('deleteCalEventProf', named('Editar')),
    remove: named('Eliminar', 'Si, eliminar'),
  },
  {
    file: 'RecipeForm.vue', path: '/libreria/recetas', open: by('Añadir receta'), field: '#formRecipe #name',
    shared: listed('removeRecipe'),
  },
  {
    file: 'PlanEditor.vue', path: '/libreria/nutricion', open: by('+ Crear nuevo'), field: '#nameNutritionPlan',
    leave: 'Cancelar',
    shared: listed('removeNutritionPlan'),
  },
  {
    file: 'newCustomEventClient.vue', by: client, path: '/dashboard-cliente', field: '#title', leave: 'Volver',
    open: (page) => page.getByLabel('Registrar actividad física').click(),
    shared: onlyNew,
  },
  {
    file: 'CardioResultForm.vue', by: client, path: '/dashboard-cliente', open: by('Cardio'), field: '#comments',
    leave: 'Volver',
    shared: 'What two devices log is put together.',
  },
  {
    file: 'CheckForm.vue', by: client, path: '/metricas', field: '#dateNewStats', text: '2021-03-05', leave: 'Volver',
    open: (page) => follow(page, 'Añadir medidas'),
    complete: (page) => page.getByLabel('Peso').first().fill('60'),
    shared: onlyNew,
    remove: by(/^Eliminar las medidas/, 'Si, eliminar'),
  },
  {
    file: 'PhotoForm.vue', by: client, path: '/fotos-progreso', field: '#dateNewPhotos', text: '2021-03-05',
    leave: 'Volver', open: (page) => page.locator('[href="/agregar-fotos"]').first().click(),
    async complete(page) {
      await page.setInputFiles('#fileInputFront', 'public/img/tansformation5_2.jpg')
      await page.getByRole('progressbar', { name: 'Subiendo' }).waitFor({ state: 'detached' })
    },
    shared: onlyNew,
    remove: by(/^Eliminar las fotos/, 'Si, eliminar'),
  },
  {
    file: 'ProfileForm.vue', by: client, path: '/opciones-cliente', field: '#updateAccount #notes', leave: 'Volver',
    open: (page) => page.locator('[href="/editar-perfil"]').first().click(),
    shared: ofPerson,
  },
  {
    file: 'Questionnaire.vue', by: client, path: '/dashboard-cliente', open: by('Completar'),
    field: '#questionnaire textarea', leave: 'Volver',
    send: by('Guardar', 'Si, enviar'),
    isOnce: true,
    shared: answeredOnce,
  },
  {
    file: 'VoucherForm.vue', path: file, field: '#newVoucherName',
    async open(page) {
      await page.getByRole('tab', { name: 'Plan y productos' }).click()
      await press(page, '+ Añadir bono')
    },
    shared: 'Tried in clients/clientInformation.test.ts.',
    remove: (page, text) => by(`Eliminar ${text}`, 'Si, eliminar')(page),
  },
  {
    file: 'RedeemVoucherForm.vue', path: file, field: '#textAreaComment',
    async open(page) {
      await page.getByRole('tab', { name: 'Plan y productos' }).click()
      await page.locator('.sumSessionVoucher').first().click()
    },
    shared: onlyNew,
    remove: by('Deshacer la última sesión'),
  },
  {
    file: 'FormToFillIn.vue', path: file, field: '#viewFormsModal textarea',
    async open(page) {
      await press(page, 'Mostrar')
      if (!await page.locator('#viewFormsModal textarea').isVisible()) await press(page, 'Rellenar')
    },
    send: by('Guardar', 'Si, enviar'),
    isOnce: true,
    shared: answeredOnce,
  },
  {
    file: 'ClientProfileForm.vue', path: file, open: by('Editar'), field: '#updateAccount #notes',
    shared: ofPerson,
  },
  {
    file: 'newClientModal.vue', path: '/clientes', open: by(/Añadir nuevo cliente/), field: '#insertClient #name',
    keeps: true, waits: true,
    answer: 'OK',
    shared: onlyNew,
  },
  {
    file: 'newMetricModal.vue', path: evolution, open: by('Añadir nueva métrica'), field: '#formNewMetric #name',
    keeps: true,
    shared: onlyNew,
  },
  {
    file: 'NotesForm.vue', path: evolution, field: '#goalText', isPart: true,
    async open(page) {
      if (!await page.locator('#clientNotes').isVisible()) await by(/notas de cliente/i)(page)
      await press(page.locator('#clientNotes'), 'Editar')
    },
    shared: ofPerson,
  },
  {
    file: 'GoalForm.vue', path: evolution, field: '#metricGoal', text: '70', isPart: true,
    open: (page) => press(page.locator('.metric-panel'), 'Editar'),
    shared: ofPerson,
  },
  {
    file: 'FormTemplateEditor.vue', path: '/libreria/formulario-inicial', open: by('Añadir formulario'),
    field: '#formName',
    shared: {
      open: (page, text) => press(page, `Ver/Editar ${text}`),
      remove: (id) => owner.call('deleteForm', 0, '', id),
    },
  },
  {
    file: 'DocumentForm.vue', path: '/libreria/documentos', open: by('Añadir documento'), field: '#name',
    leave: 'Cancelar', waits: true,
    shared: listed('removeDoc'),
  },
  {
    file: 'VideoForm.vue', path: '/libreria/sesiones-en-video', open: by('Añadir sesión'),
    field: '#formVideoSession #name',
    shared: listed('removeVideoSession'),
    remove: named('Eliminar', 'Si, eliminar'),
  },
  {
    file: 'FoodForm.vue', path: '/libreria/alimentos', open: by('Añadir alimento'), field: '#foodName',
    shared: listed('removeFood'),
  },
  {
    file: 'messageToAllClientsModal.vue', path: '/chat', field: '#contentMssgToAll', keeps: true,
    open: by('Enviar mensaje a todos los clientes'),
    // The clients have to be loaded, or the message would go to nobody.
    complete: (page) => page.getByText('(1 clientes)').first().waitFor(),
    shared: onlyNew,
  },
  {
    file: 'newCollaboratorModal.vue', path: '/equipo', open: by('Añadir miembro'), field: '#insertCollaborator #name',
    keeps: true,
    shared: onlyNew,
  },
  {
    file: 'newPlanModal.vue', path: '/planes', open: by('Crear plan'), field: '#newPlanModal input >> nth=0',
    keeps: true, waits: true,
    shared: listed('updateRemovedPlanField', choose('Editar')),
  },
  {
    file: 'newAddonModal.vue', path: '/productos', open: by('Crear producto'), field: '#newAddonModal input >> nth=0',
    keeps: true,
    shared: listed('daleteAddonProduct', choose('Editar')),
    remove: choose('Eliminar', 'Si, eliminar'),
  },
  {
    file: 'newCouponModal.vue', path: '/cupones', open: by('Crear cupón'), field: '#newCouponModal input >> nth=0',
    text: 'MITAD', keeps: true, waits: true,
    shared: onlyNew,
  },
  {
    file: 'PlacesForm.vue', path: '/pagos', field: '#maxActiveClients', text: '25', isPart: true,
    open: by('Modificar límite de plazas'),
    shared: oneChoice,
  },
  {
    file: 'PublicProfileForm.vue', path: '/editar-perfil-profesional', field: '#description', isPart: true,
    shared: ofPerson,
  },
  {
    file: 'ThemeForm.vue', path: '/editar-perfil-profesional', field: '#colorText', text: '#112233', isPart: true,
    open: (page) => page.getByText('Crea tu propio tema').click(),
    shared: oneChoice,
  },
  {
    file: 'PixelSettings.vue', path: '/editar-perfil-profesional', field: '#inputPixelAds', text: '123456',
    isPart: true,
    open: (page) => page.getByRole('tab', { name: 'Mis plataformas' }).click(),
    shared: oneChoice,
    isOnce: true,
  },
  {
    file: 'PreferenceSettings.vue', path: '/editar-perfil-profesional', field: '#welcomeMsginput', isPart: true,
    open: openSettings,
    shared: ofPerson,
  },
  {
    file: 'NewMetricForm.vue', path: '/editar-perfil-profesional', field: '#metricName', isPart: true,
    open: openSettings,
    shared: onlyNew,
    remove: (page, text) => by(`Eliminar ${text}`, 'Si, eliminar')(page),
  },
  {
    file: 'WholeProfileForm.vue', path: '/editar-perfil-profesional-old', field: '#description', isPart: true,
    shared: ofPerson,
  },
  {
    file: 'LandingEditor.vue', path: '/landing-personalizacion', field: '#h1', isPart: true, open: editPage,
    shared: ofPerson,
  },
  {
    file: 'NewColumn.vue', path: '/landing-personalizacion', field: '#planName', isPart: true,
    open: editPage, send: false,
    shared: inAnother,
  },
  {
    file: 'completeProfileProfessionals.vue', path: '/completar-perfil-profesional', field: '#name',
    leave: false, send: false,
    shared: 'Its trainer has just begun, and has no other device.',
  },
]
