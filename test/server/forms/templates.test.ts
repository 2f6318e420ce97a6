import { expect, it, vi } from 'vitest'
import { update } from '@/server/platform/updates'
import { updates } from '@/server/updates'
import { refused, testTeam } from '../team'

const { server: { services }, db, owner, client } = await testTeam()
vi.spyOn(console, 'log').mockImplementation(() => {})

const form = (name: string) => ({ name, automatic: false, questions: [] })
const names = async () => (await db.professionals.get(owner.id))?.forms?.map(({ name }) => name)

it('Names of templates are unique, and the right one is deleted even if its position has changed', async () => {
  const twice = await Promise.allSettled([1, 2].map(() => owner.call('addFormQuestions', form('A'))))
  expect(twice).toMatchObject([{ status: 'fulfilled' }, { reason: refused('Ya existe') }])
  for (const name of ['a', 'B']) await owner.call('addFormQuestions', form(name))
  await expect(owner.call('updateForm', form(' '), 'a')).rejects.toMatchObject(refused('Escribe el nombre'))
  await expect(owner.call('updateForm', form('B'), 'a')).rejects.toMatchObject(refused('Ya existe'))
  await owner.call('updateForm', form('C'), 'a')
  expect(await names()).toEqual(['A', 'C', 'B'])

  // As from two windows, which both still show the old list.
  await owner.call('deleteForm', 0, 'A')
  await owner.call('deleteForm', 1, 'C')
  await expect(owner.call('deleteForm', 0, 'A')).rejects.toMatchObject(refused('ya no existe'))
  await expect(owner.call('updateForm', form('A'), 'A')).rejects.toMatchObject(refused('ya no existe'))
  expect(await names()).toEqual(['B'])

  await expect(owner.call('sendInitialForm', client.id, form('B'))).rejects.toMatchObject(refused('no tiene preguntas'))
})

it('A template that another device has renamed can still be edited, even if it was stored without an id', async () => {
  const other = { name: 'Ficha', automatic: false, questions: [{ question: '¿Fumas?' }] }
  await db.professionals.update(owner.id, (trainer) => void (trainer.forms = [other]))
  await update(services, updates.filter(({ name }) => name.startsWith('templates')))
  const id = (await db.professionals.get(owner.id))?.forms?.[0]?.id
  await owner.call('updateForm', { ...other, name: 'Salud' }, 'Ficha', id, other)

  await owner.call('updateForm', { ...other, automatic: true }, 'Ficha', id, other)
  expect((await db.professionals.get(owner.id))?.forms).toEqual([{ ...other, id, name: 'Salud', automatic: true }])
  await expect(owner.call('updateForm', { ...other, name: 'Hábitos' }, 'Ficha', id, other))
    .rejects.toHaveProperty('kind', 'changedMeanwhile')
  await owner.call('deleteForm', 0, 'Ficha', id)
  expect(await names()).toEqual([])
})
