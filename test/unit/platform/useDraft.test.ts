import { afterAll, expect, it, vi } from 'vitest'
import { createApp, effectScope, ref } from 'vue'
import { keepDraft, type KeptDraft } from '@/client/platform/drafts/kept'
import { type Draft, useDraft } from '@/client/platform/drafts/useDraft'

vi.mock('@/client/platform/device/database', () => ({ kept: async () => new Map(), keep: async () => true }))
vi.mock('@/client/platform/accounts/accounts', () => ({ userId: ref('ana') }))
vi.mock('@/client/platform/connection/outbox', () => ({}))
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
