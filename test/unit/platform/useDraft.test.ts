import { afterAll, expect, it, vi } from 'vitest'
import { createApp, effectScope, ref, shallowRef } from 'vue'
import { currentOrigin, type Origin } from '@/client/platform/connection/outbox'
import { dropDraft, giveBack, keepDraft, type KeptDraft, nextDraft } from '@/client/platform/drafts/kept'
import { type Draft, useDraft } from '@/client/platform/drafts/useDraft'

vi.mock('@/client/platform/device/database', () => {
  const keep = async () => true
  return { kept: async () => new Map(), keep, changeKept: keep }
})
vi.mock('@/client/platform/accounts/accounts', () => ({ userId: ref('ana') }))
vi.mock('@/client/platform/dialogs/alerts', () => ({}))
vi.stubGlobal('addEventListener', () => {})
vi.stubGlobal('removeEventListener', () => {})

const screen = effectScope()
afterAll(() => screen.stop())

interface Recipe { name: string; tags?: string[]; photo?: string }

it('What was begun before an update comes back into a form that has gained a field', () => {
  const draft: Omit<KeptDraft, 'at'> = { begun: { name: '', photo: 'old' }, value: { name: 'Gazpacho' } }
  keepDraft('ana recipe', draft)
  const initial = (): Recipe => ({ name: '', tags: [], photo: 'old' })
  const open = () => screen.run(() => useDraft('recipe', initial, { what: 'esta receta' }))
  const opened = createApp({}).runWithContext(open) as Draft<Recipe>
  // The photo had been taken out.
  expect(opened.value).toEqual({ name: 'Gazpacho', tags: [] })
  expect(opened.begun).toEqual({ name: '', photo: 'old', tags: [] })
  expect(opened.isRestored).toBe(true)
})

it('What was to make a deleted record anew, and is refused, waits behind another new one', async () => {
  const stored = shallowRef<Recipe | undefined>({ name: 'Gazpacho' })
  const record = () => stored.value
  const open = () => screen.run(() =>
    useDraft(['recipe', '1'], (recipe): Recipe => ({ name: recipe?.name ?? '' }), { what: 'esta receta', record }))
  const opened = createApp({}).runWithContext(open) as Draft<Recipe>
  stored.value = undefined
  opened.value.name = 'Salmorejo'
  keepDraft('ana recipe new', { value: { name: 'Ajoblanco' } })
  const sent = await opened.send(async () => currentOrigin('seed'))
  expect(await giveBack(sent as Origin, 'Hoy no.')).toBe(true)
  dropDraft('ana recipe new')
  expect(nextDraft('ana recipe new')).toMatchObject({ value: { name: 'Salmorejo' }, refusal: 'Hoy no.' })
})
