import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { now } from '@/collections/types'
import { button, crash, follow, press } from '../gestures'
import { browserTeam } from '../support'

/** Whatever somebody enters, and whichever way he is kept from saving it, he finds it again or has been asked. */

const { owner, client, insert, open } = await browserTeam()

interface Editor {
  /** That of the `useDraft`. */
  file: string
  /** The owner's, unless another person is given. */
  path: string
  by?: { email: string }
  /** From the screen to the fields, also when a draft has come back. */
  open(page: Page): Promise<unknown>
  field: string
  text?: string
  /** The button that leaves it. */
  leave?: 'Cerrar' | 'Cancelar' | 'Volver'
  /** Neither Escape nor Back closes it. */
  staysOpen?: boolean
}

const by = (...names: (string | RegExp)[]) => async (page: Page) => {
  for (const name of names) await button(page, name).first().click()
}

async function unfold(page: Page, section: string): Promise<void> {
  const head = button(page, section)
  if (await head.getAttribute('aria-expanded') === 'false') await head.click()
}

const calendar = `/clientes/${client.id}/planificacion`
const date = now()
await owner.call('sendInitialForm', client.id, { name: 'Salud', questions: [{ question: '¿Tomas algo?' }] })
const waiting = { completed: false, removed: false }
await insert('calEvents', { clientId: client.id, date, type: 'cardio', title: 'Correr', ...waiting })

const editors: Editor[] = [
  {
    file: 'ExerciseForm.vue', path: '/libreria/ejercicios', open: by('Añadir ejercicio'),
    field: '#viewExerciseModal #name', staysOpen: true,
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
    staysOpen: true,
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
]

test.each(editors)('$file', async ({ by = owner, path, open: begin, field, text = 'A medias', leave, staysOpen }) => {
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

  await page.evaluate(() => history.back())
  if (!staysOpen) await press(page, 'Seguir editando')
  expect(await typed.inputValue()).toBe(text)

  const dialog = page.locator('.modal.show').last()
  await (leave ? button(page, leave) : button(dialog, 'Cerrar')).click()
  await press(page, 'Descartar')
  await typed.waitFor({ state: 'detached' })
  await begin(page)
  expect(await typed.inputValue()).toBe(before)
})

test('every editor is in the table', () => {
  const files = readdirSync('client', { recursive: true, encoding: 'utf8' }).filter((file) => /\.(ts|vue)$/.test(file))
  const users = files.filter((file) =>
    /import \{[^}]*\buseDraft\b[^}]*\} from '[^']*drafts\/useDraft'/.test(readFileSync(join('client', file), 'utf8')))
  expect(editors.map(({ file }) => file).sort()).toEqual(users.map((file) => basename(file)).sort())
})
