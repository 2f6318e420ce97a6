import { afterAll, expect, it, vi } from 'vitest'
import { createApp, effectScope, nextTick, ref, shallowRef } from 'vue'
import { mergeRecord } from '@/client/korvanaViews/common/fields/merging'
import { currentOrigin, type Origin } from '@/client/platform/connection/outbox'
import { dropDraft, giveBack, keepDraft, type KeptDraft, nextDraft } from '@/client/platform/drafts/kept'
import { useDraft } from '@/client/platform/drafts/useDraft'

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
const onScreen = <Opened>(open: () => Opened) => createApp({}).runWithContext(() => screen.run(open)) as Opened

interface Recipe { name: string; tags?: string[]; photo?: string }

it('A draft from before an update is restored in a form that has a new field since', () => {
  const draft: Omit<KeptDraft, 'at'> = { begun: { name: '', photo: 'old' }, value: { name: 'Gazpacho' } }
  keepDraft('ana recipe', draft)
  const initial = (): Recipe => ({ name: '', tags: [], photo: 'old' })
  const opened = onScreen(() => useDraft('recipe', initial, { what: 'esta receta' }))
  // The photo had been removed in the draft.
  expect(opened.value).toEqual({ name: 'Gazpacho', tags: [] })
  expect(opened.begun).toEqual({ name: '', photo: 'old', tags: [] })
  expect(opened.isRestored).toBe(true)
})

it('A refused attempt to create a deleted record again is restored after another new record', async () => {
  const stored = shallowRef<Recipe | undefined>({ name: 'Gazpacho' })
  const record = () => stored.value
  const opened = onScreen(() =>
    useDraft(['recipe', '1'], (recipe): Recipe => ({ name: recipe?.name ?? '' }), { what: 'esta receta', record }))
  stored.value = undefined
  opened.value.name = 'Salmorejo'
  keepDraft('ana recipe new', { value: { name: 'Ajoblanco' } })
  const sent = await opened.send(async () => currentOrigin('seed'))
  expect(await giveBack(sent as Origin, 'Hoy no.')).toBe(true)
  dropDraft('ana recipe new')
  expect(nextDraft('ana recipe new')).toMatchObject({ value: { name: 'Salmorejo' }, refusal: 'Hoy no.' })
})

it('A change that is refused while the next one is sent is restored after that one, and includes it', async () => {
  const stored = shallowRef<Recipe>({ name: 'Gazpacho', photo: 'old' })
  const open = () => onScreen(() => useDraft(['recipe', '2'], (recipe?: Recipe): Recipe => ({ ...recipe! }), {
    what: 'esta receta', record: () => stored.value, follow: mergeRecord,
  }))
  const first = open()
  first.value.name = 'Salmorejo'
  const sent = await first.send(async () => currentOrigin('seed'))
  const next = open()
  next.value.photo = 'new'
  await next.send(async () => {
    await giveBack(sent as Origin, 'Hoy no.')
    await nextTick()
    stored.value = { name: 'Gazpacho', photo: 'new' }
  })
  expect(next.value).toEqual({ name: 'Gazpacho', photo: 'new' })
  expect(open()).toMatchObject({ value: { name: 'Salmorejo', photo: 'new' }, refusal: 'Hoy no.' })
})

it('A deleted record no longer counts as deleted once it was created again, even without a new id', async () => {
  const stored = shallowRef<Recipe | undefined>({ name: 'Gazpacho' })
  const record = () => stored.value
  const opened = onScreen(() =>
    useDraft(['recipe', '3'], (recipe): Recipe => ({ name: recipe?.name ?? '' }), { what: 'esta receta', record }))
  opened.value.name = 'Salmorejo'
  stored.value = undefined
  expect(opened.isGone()).toBe(true)
  await opened.send(async () => {})
  expect(opened.isGone()).toBe(false)
})
