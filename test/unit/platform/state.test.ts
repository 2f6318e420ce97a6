import { beforeEach, expect, test, vi } from 'vitest'
import { computed } from 'vue'

class BrowserStorage {
  setItem(name: string, text: string) {
    Reflect.set(this, name, text)
  }

  removeItem(name: string) {
    Reflect.deleteProperty(this, name)
  }
}

/** Loads the page's state as after a reload, with one area. */
async function loadPage() {
  vi.resetModules()
  const { declareState, forgetAccount, persistent, temporary } = await import('@/client/platform/state')
  const state = declareState({
    'rol': temporary<string>('device'),
    'subdomain': persistent<string>('device'),
    'selected-chat': temporary<string>(),
    'team-collaborators': persistent<string[]>(),
    'weekDaysToRepeat': temporary<boolean[]>(),
    'autosaveWorkout-*': persistent<{ startDate: string }>('device'),
  })
  return { state, forgetAccount, loadOtherArea: () => declareState({ 'draft-*': persistent<string>() }) }
}

beforeEach(() => vi.stubGlobal('localStorage', new BrowserStorage()))

test('A reload keeps only persistent values, each under its own key', async () => {
  const before = await loadPage()
  before.state.subdomain = 'migym'
  before.state.rol = 'client'
  before.state['autosaveWorkout-one'] = { startDate: '2024-05-01T08:00:00.000Z' }
  before.state['autosaveWorkout-two'] = { startDate: '2024-05-02T08:00:00.000Z' }
  before.state['autosaveWorkout-two'] = undefined

  const after = await loadPage()
  expect(after.state.subdomain).toBe('migym')
  expect(after.state.rol).toBeUndefined()
  expect(after.state['autosaveWorkout-one']).toEqual({ startDate: '2024-05-01T08:00:00.000Z' })
  expect(after.state['autosaveWorkout-two']).toBeUndefined()
})

test('Signing out deletes the values of the account, and keeps those of the device', async () => {
  const before = await loadPage()
  before.state['team-collaborators'] = []
  before.state['selected-chat'] = 'ana'
  before.state.subdomain = 'migym'
  before.state.rol = 'professional'
  before.forgetAccount()
  expect(before.state['selected-chat']).toBeUndefined()
  expect(before.state.rol).toBe('professional')

  const after = await loadPage()
  expect(after.state['team-collaborators']).toBeUndefined()
  expect(after.state.subdomain).toBe('migym')
})

test('Signing out also deletes values of an area that this page has not loaded', async () => {
  const first = await loadPage()
  first.loadOtherArea()['draft-ana'] = 'Hola'
  expect((await loadPage()).loadOtherArea()['draft-ana']).toBe('Hola')

  const second = await loadPage()
  second.forgetAccount()
  expect(second.loadOtherArea()['draft-ana']).toBeUndefined()
})

test('A broken stored value counts as missing, and does not affect others', async () => {
  const before = await loadPage()
  before.state['team-collaborators'] = []
  before.state.subdomain = 'migym'
  for (const [name, text] of Object.entries(localStorage)) {
    if (text === '[]') localStorage.setItem(name, '[{"_id":')
  }

  const after = await loadPage()
  expect(after.state['team-collaborators']).toBeUndefined()
  expect(after.state.subdomain).toBe('migym')
})

test('State works even if the browser refuses its storage', async () => {
  const refuse = () => {
    throw new Error('refused')
  }
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  Object.defineProperty(globalThis, 'localStorage', { get: refuse, configurable: true })

  const { state } = await loadPage()
  state.subdomain = 'migym'
  expect(state.subdomain).toBe('migym')
  state.subdomain = undefined
  expect(state.subdomain).toBeUndefined()
})

test('Readers of a value see it change if it is changed in place and set again', async () => {
  const { state } = await loadPage()
  const marked = computed(() => state.weekDaysToRepeat?.filter(Boolean).length)
  expect(marked.value).toBeUndefined()

  const days = [false, true]
  state.weekDaysToRepeat = days
  expect(marked.value).toBe(1)
  days[2] = true
  state.weekDaysToRepeat = days
  expect(marked.value).toBe(2)
  state.weekDaysToRepeat = undefined
  expect(marked.value).toBeUndefined()
})
