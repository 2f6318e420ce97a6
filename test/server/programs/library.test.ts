import { expect, it } from 'vitest'
import type { ProgramTask } from '@/collections/programs'
import { longAgo, refused, testTeam } from '../team'

const { db, owner, stranger } = await testTeam()

function withSession(joinURL: string) {
  const session = {
    title: 'Clase', details: '', duration: 60, sessionType: 'online', source: 'live', joinURL, date: '18:00',
    owner: owner.id, removed: false, createtAt: longAgo, updatedAt: longAgo,
  } as const
  const dayTasks: ProgramTask[] = [{ id: 'clase', type: 'liveSession', title: 'Clase', session }]
  const weeks = [{ weekNumber: 1, weekDays: [{ dayNumber: 1, dayTasks }] }]
  return { name: 'Clases', description: '', weeksCounter: 1, program: { weeks } }
}

it('The link of a session in a program has to be empty or a web address', async () => {
  const id = await owner.call('addProgramPrivate', withSession(''))
  await owner.call('updateProgram', withSession('https://example.com/sala'), id)
  const hostile = withSession('javascript:alert(1)')
  await expect(owner.call('addProgramPrivate', hostile)).rejects.toMatchObject(refused('empiece por http'))
  await expect(owner.call('updateProgram', hostile, id)).rejects.toMatchObject(refused('empiece por http'))
})

it('A program of the catalogue can be copied by everybody, but only its author can remove it', async () => {
  const id = await owner.call('addProgramPrivate', withSession(''))
  await db.programs.update(id, (program) => void (program.public = true))
  expect(await db.programs.get(await stranger.call('duplicateProgramWorkout', id)))
    .toMatchObject({ name: 'Clases - copia', public: false, team: stranger.id, owner: stranger.id })

  await expect(owner.call('updateProgram', { name: 'Otro' }, id)).rejects.toMatchObject(refused('Solo puedes cambiar'))
  await expect(stranger.call('removeProgram', id)).rejects.toMatchObject(refused('Solo puedes cambiar'))
  await owner.call('removeProgram', id)
  expect((await db.programs.get(id))?.removed).toBe(true)
})
