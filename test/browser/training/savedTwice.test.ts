import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { midnightBefore } from '@/both/agenda/times'
import { oneOf } from '@/both/platform/selector'
import { now } from '@/collections/types'
import { rest } from '@/server/demo/training/items'
import { startLine } from '../../line'
import { longAgo } from '../../server/team'
import { button } from '../gestures'
import { browserTeam, openAs } from '../support'

const { server, db, owner, newClient, insert } = await browserTeam()

const whose = { owner: owner.id, ownerName: 'Laura Gil', team: owner.id, public: false, removed: false }
const workout = { name: 'Base', description: '', exercises: [rest(60)] }

/** Opens the trainer's page with a connection that can be cut. */
async function openOnLine(path: string) {
  const line = await startLine(Number(new URL(server.address).port))
  const address = `http://localhost:${line.port}`
  const page = await openAs(owner, { address, path, width: 1280, height: 1000, expected: /ERR_|fetch|CLOS|preload/ })
  return { line, page }
}

async function choose(page: Page, name: string, action: string): Promise<void> {
  await button(page, `Acciones: ${name}`).click()
  await page.getByRole('menuitem', { name: action }).click()
}

interface Saved {
  /** Stores a record with the name "Base". */
  make(): Promise<{ path: string; id: string }>
  open(page: Page, name: string): Promise<unknown>
  field: string
  stored(id: string): Promise<string | undefined>
}

const kinds: Record<string, Saved> = {
  'a program': {
    async make() {
      const program = { weeks: [{ weekNumber: 1, weekDays: [] }] }
      const id = await insert('programs', {
        ...whose, name: 'Base', description: 'Igual', weeksCounter: 1, program, createdAt: now(), updatedAt: longAgo,
      })
      return { id, path: '/libreria/programas' }
    },
    open: (page, name) => choose(page, name, 'Editar'),
    field: '#programName',
    stored: async (id) => (await db.programs.get(id))?.name,
  },
  'a workout': {
    async make() {
      const id = await insert('workouts', { ...whose, ...workout, createdAt: now(), updatedAt: longAgo })
      return { id, path: '/libreria/workouts' }
    },
    open: (page, name) => choose(page, name, 'Editar'),
    field: '#nameWorkout',
    stored: async (id) => (await db.workouts.get(id))?.name,
  },
  "a client's workout": {
    async make() {
      const client = await newClient('Eva', [owner])
      const id = await insert('calEvents', {
        clientId: client.id, type: 'workout', title: 'Base', workout, date: midnightBefore(now()), completed: false,
        removed: false, createdAt: longAgo,
      })
      return { id, path: `/clientes/${client.id}/planificacion` }
    },
    async open(page, name) {
      if (!await page.locator('#editWorkoutCalEvent').isVisible()) {
        await page.locator('#calendar').getByText(name).click()
      }
      await page.locator('#editWorkoutCalEvent').click()
    },
    field: '#nameWorkout',
    stored: async (id) => (await db.calEvents.get(id))?.title,
  },
}

const each = test.each(Object.entries(kinds))

each('%s is saved again before the answer to the first time', async (_, { make, open, field, stored }) => {
  const { id, path } = await make()
  const { line, page } = await openOnLine(path)
  await open(page, 'Base')
  await page.locator(field).fill('Uno')
  line.cut()
  await button(page, 'Guardar').click()
  await page.locator(field).waitFor({ state: 'hidden' })
  await open(page, 'Uno')
  expect(await page.locator(field).inputValue()).toBe('Uno')
  await page.locator(field).fill('Dos')
  await button(page, 'Guardar').click()
  await page.getByText('2 cambios por enviar').waitFor()
  line.mend()
  await expect.poll(() => stored(id)).toBe('Dos')
})

test.each([
  ['/libreria/programas/new', '#programName', 'programs'],
  ['/libreria/workouts/new', '#nameWorkout', 'workouts'],
] as const)('%s creates one record, even if it is saved again without a connection', async (path, field, made) => {
  const { line, page } = await openOnLine(path)
  await page.locator(field).fill('Primero')
  if (made === 'programs') await page.locator('#programDesc').fill('Texto')
  line.cut()
  await button(page, 'Guardar').click()
  await page.getByText('Podrás abrir esta pantalla en cuanto vuelva').waitFor()
  expect(await page.getByText('Algo ha ido mal').count()).toBe(0)
  await page.locator(field).fill('Segundo')
  await button(page, 'Guardar').click()
  await page.getByText('2 cambios por enviar').waitFor()
  line.mend()
  const either = { name: oneOf(['Primero', 'Segundo']) }
  const stored = () => (made === 'programs' ? db.programs.find(either) : db.workouts.find(either))
  await expect.poll(stored).toMatchObject([{ name: 'Segundo' }])
})
