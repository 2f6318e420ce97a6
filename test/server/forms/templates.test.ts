import { expect, it } from 'vitest'
import { refused, testTeam } from '../team'

const { db, owner, client } = await testTeam()

const form = (name: string) => ({ name, automatic: false, questions: [] })
const names = async () => (await db.professionals.get(owner.id))?.forms?.map(({ name }) => name)

it('No two templates have one name, and the one that was meant is deleted', async () => {
  const twice = await Promise.allSettled([1, 2].map(() => owner.call('addFormQuestions', form('A'))))
  expect(twice).toMatchObject([{ status: 'fulfilled' }, { reason: refused('Ya existe') }])
  for (const name of ['a', 'B']) await owner.call('addFormQuestions', form(name))
  await expect(owner.call('updateForm', form(' '), 'a')).rejects.toMatchObject(refused('Escribe el nombre'))
  await expect(owner.call('updateForm', form('B'), 'a')).rejects.toMatchObject(refused('Ya existe'))
  await owner.call('updateForm', form('C'), 'a')
  expect(await names()).toEqual(['A', 'C', 'B'])

  // Two windows, each with the list as it was.
  await owner.call('deleteForm', 0, 'A')
  await owner.call('deleteForm', 1, 'C')
  await expect(owner.call('deleteForm', 0, 'A')).rejects.toMatchObject(refused('ya no existe'))
  await expect(owner.call('updateForm', form('A'), 'A')).rejects.toMatchObject(refused('ya no existe'))
  expect(await names()).toEqual(['B'])

  await expect(owner.call('sendInitialForm', client.id, form('B'))).rejects.toMatchObject(refused('no tiene preguntas'))
})
