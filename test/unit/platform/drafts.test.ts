import { expect, it, vi } from 'vitest'
import { draftsOf, dropDraft, giveBack, keepDraft, keptDraft, nextDraft } from '@/client/platform/drafts/kept'

vi.mock('@/client/platform/device/database', () => {
  const keep = async () => true
  return { kept: async () => new Map(), keep, changeKept: keep }
})

it('Refused content is restored in its form, unless the form is obsolete or has newer content', async () => {
  const sent = (answer: string) => ({ draft: 'form', value: { answer }, settledBy: 'alreadyAnswered' as const })
  expect(await giveBack(sent('Bien'), 'Ya estaba respondido.', 'alreadyAnswered')).toBe(false)
  expect(keptDraft('form')).toBeUndefined()
  expect(await giveBack(sent('Bien'), 'No tienes permiso.')).toBe(true)
  expect(await giveBack(sent('Mal'), 'No tienes permiso.')).toBe(false)
  expect(keptDraft('form')).toMatchObject({ value: { answer: 'Bien' }, refusal: 'No tienes permiso.' })
})

it('If a text and its correction are refused, the correction is restored, as a change of the stored text', async () => {
  const versions = ['Fría', 'Frita', 'Frito']
  const changes = versions.slice(1).map((value, at) =>
    ({ begun: { value: versions[at] }, value: { value }, version: String(at) }))
  for (const change of changes) expect(await giveBack({ draft: 'recipe 2', ...change }, 'Otros cambios.')).toBe(true)
  expect(keptDraft('recipe 2')).toMatchObject({ begun: { value: 'Fría' }, value: { value: 'Frito' }, version: '0' })
})

it('If a new record and its correction are both refused, the correction is restored as a new record', async () => {
  const made = { draft: 'plan new', begun: { name: '' }, value: { name: 'Fuerza' }, version: '', seed: '1' }
  const begun = { name: 'Fuerza', meals: [] }
  const corrected = { draft: 'plan 1', anew: 'plan new', begun, value: { name: 'Fuerza 2' }, version: '1', seed: '2' }
  await giveBack(made, 'Hoy no.')
  expect(await giveBack(corrected, 'Ya no existe.', 'recordGone')).toBe(true)
  expect(keptDraft('plan new')).toMatchObject({ begun: made.begun, value: corrected.value, version: '' })
})

it('A refused text is not restored if the person has returned to the former one', async () => {
  const [former, refused] = [{ name: 'Fuerza' }, { name: 'Fuerte' }]
  keepDraft('plan 2', { begun: refused, value: former })
  expect(await giveBack({ draft: 'plan 2', begun: former, value: refused }, 'Hoy no.')).toBe(false)
  expect(keptDraft('plan 2')).toBeUndefined()
})

it('A text that was typed over a refused one is kept, as a change of the stored text', async () => {
  const [former, refused, typed] = [{ name: 'Fuerza' }, { name: 'Fuerte' }, { name: 'Fuerte y sano' }]
  keepDraft('plan 3', { begun: refused, value: typed })
  expect(await giveBack({ draft: 'plan 3', begun: former, value: refused }, 'Hoy no.')).toBe(true)
  expect(keptDraft('plan 3')).toMatchObject({ begun: former, value: typed, refusal: 'Hoy no.' })
})

it('Content that was refused because its record was deleted is restored in the form for a new record', async () => {
  const sent = { draft: 'recipe 1', anew: 'recipe new', version: '1', begun: { name: '' }, value: { name: 'Gazpacho' } }
  expect(await giveBack(sent, 'Ya no existe.', 'recordGone')).toBe(true)
  expect(keptDraft('recipe 1')).toBeUndefined()
  const { at: _, ...kept } = keptDraft('recipe new')!
  expect(kept).toEqual({ value: { name: 'Gazpacho' }, refusal: 'Ya no existe.' })
})

it.each([
  'food new', 'new client', 'check of marta for no task', 'photos of marta for no task', 'free activity',
  'task for marta on 2026-12-30',
])('Several refused new records are restored one after the other: %s', async (purpose) => {
  const names = ['Gazpacho', 'Salmorejo', 'Ajoblanco']
  const draft = `ana ${purpose}`
  for (const name of names) {
    const sent = { draft, anew: draft, begun: { name: '' }, value: { name }, version: '', seed: name }
    expect(await giveBack(sent, 'Hoy no.')).toBe(true)
  }
  for (const name of names) {
    expect(nextDraft(draft)).toMatchObject({ value: { name }, refusal: 'Hoy no.' })
    dropDraft(draft)
  }
  expect([nextDraft(draft), draftsOf('ana')]).toEqual([undefined, []])
})
