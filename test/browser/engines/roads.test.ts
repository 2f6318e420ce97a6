import { expect, it } from 'vitest'
import { midnight } from '@/server/demo/days'
import { simple } from '@/server/demo/training/items'
import { startTestServer } from '../../server/support'
import { longAgo, testTeam } from '../../server/team'
import { openFirefox } from './firefox'
import { enter, press, type Screen, sees, signIn } from './screen'
import { openWebKit } from './webkit'

/** Tests two main tasks in the other engines that people have: in Firefox's, or with `ENGINE=webkit` in Safari's. */

const { server, db, owner, client, insert } = await testTeam(undefined, () => startTestServer({ page: 'build/page' }))

async function openAs(member: { email: string }, width: number): Promise<Screen> {
  const open = process.env.ENGINE === 'webkit' ? openWebKit : openFirefox
  const screen = await open(server.address, width)
  await signIn(screen, member)
  return screen
}

it('A trainer writes a workout at a desk', async () => {
  const team = { owner: owner.id, ownerName: 'Laura Gil', team: owner.id, public: false, removed: false }
  for (const name of ['Remo', 'Zancada']) {
    const exercise = { ...team, createdAt: longAgo, description: '', name, url: false, images: false, tags: [] }
    await insert('exercises', exercise)
  }
  const screen = await openAs(owner, 1280)
  await press(screen, 'Librería')
  await press(screen, 'Workouts')
  await press(screen, 'Crear el primero')
  await enter(screen, 'Nombre del workout', 'Pierna')
  // The placeholder of the description is longer than its field, which must not get a scroll bar for it.
  const bar = await screen.run(`
    const { offsetHeight, clientHeight } = document.getElementById('descriptionWorkout')
    return offsetHeight - clientHeight`)
  expect(bar).toBeLessThan(3)
  await press(screen, 'Añadir Zancada')
  await press(screen, 'Añadir Remo')
  await press(screen, 'Subir Remo')
  // Replaces the 3 in the field.
  await enter(screen, 'Series', '12')
  const beside = await screen.run(`
    const [heading, column] = ['.items-columns', '.workout-item'].map((row) =>
      document.querySelector(row + ' .figure-target').getBoundingClientRect().x)
    return Math.abs(heading - column)`)
  expect(beside).toBeLessThan(3)
  await press(screen, 'Crear')
  await sees(screen, 'Pierna')
  expect(await db.workouts.findOne({ name: 'Pierna' })).toMatchObject({
    exercises: [{ name_provisional: 'Remo', sets: '12' }, { name_provisional: 'Zancada', sets: 3 }],
  })
})

it('A client trains on her phone, and stays signed in when the browser deletes what the page has stored', async () => {
  const workout = { name: 'Pierna', description: '', exercises: [simple('Plancha', 2, '10', 60)] }
  const id = await insert('calEvents', {
    clientId: client.id, type: 'workout', title: 'Pierna', date: midnight(0), completed: false, removed: false, workout,
  })
  const screen = await openAs(client, 390)
  await sees(screen, 'Pierna')
  await screen.run('localStorage.clear()')
  await screen.open('/dashboard-cliente')
  await press(screen, 'Pierna')
  await press(screen, 'Entrenar ya')
  await press(screen, 'Insertar pesos')
  await enter(screen, 'Set 1: repeticiones', '10')
  await enter(screen, 'Set 1: peso', '42,5')
  await press(screen, 'Completado')
  await press(screen, 'Terminar entrenamiento')
  await press(screen, '8')
  await press(screen, 'Guardar')
  const result = { sets: [{ reps: '10', weight: '42.5' }, {}] }
  await expect.poll(() => db.calEvents.get(id)).toMatchObject({ completed: true, workout: { exercises: [{ result }] } })
})
