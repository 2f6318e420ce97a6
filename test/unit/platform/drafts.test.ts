import { expect, it, vi } from 'vitest'
import { giveBack, keptDraft } from '@/client/platform/drafts/kept'

vi.mock('@/client/platform/device/database', () => ({ kept: async () => new Map(), keep: async () => true }))

it('What was refused comes back to its form, unless that is closed or holds something newer', async () => {
  const sent = (answer: string) => ({ draft: 'form', value: { answer }, settledBy: 'alreadyAnswered' as const })
  expect(await giveBack(sent('Bien'), 'Ya estaba respondido.', 'alreadyAnswered')).toBe(false)
  expect(keptDraft('form')).toBeUndefined()
  expect(await giveBack(sent('Bien'), 'No tienes permiso.')).toBe(true)
  expect(await giveBack(sent('Mal'), 'No tienes permiso.')).toBe(false)
  expect(keptDraft('form')).toMatchObject({ value: { answer: 'Bien' }, refusal: 'No tienes permiso.' })
})

it('Of a text and its correction, both refused, the correction comes back, as a change of what is stored', async () => {
  const versions = ['Fría', 'Frita', 'Frito']
  const changes = versions.slice(1).map((value, at) => ({ begun: { value: versions[at] }, value: { value } }))
  for (const change of changes) expect(await giveBack({ draft: 'recipe 2', ...change }, 'Otros cambios.')).toBe(true)
  expect(keptDraft('recipe 2')).toMatchObject({ begun: { value: 'Fría' }, value: { value: 'Frito' } })
})

it('What was refused because its record is gone waits where a new one is written, as nothing but new', async () => {
  const sent = { draft: 'recipe 1', anew: 'recipe new', version: '1', begun: { name: '' }, value: { name: 'Gazpacho' } }
  expect(await giveBack(sent, 'Ya no existe.', 'recordGone')).toBe(true)
  expect(keptDraft('recipe 1')).toBeUndefined()
  const { at: _, ...kept } = keptDraft('recipe new')!
  expect(kept).toEqual({ value: { name: 'Gazpacho' }, refusal: 'Ya no existe.' })
})
