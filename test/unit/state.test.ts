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

const loadPage = () => {
  vi.resetModules()
  return import('@/client/platform/state')
}

beforeEach(() => vi.stubGlobal('localStorage', new BrowserStorage()))

test('a reload keeps persistent values alone, and those of many keys apart', async () => {
  const before = await loadPage()
  before.setState('subdomain', 'migym')
  before.setState('rol', 'client')
  before.setState('autosaveWorkout-one', { startDate: '2024-05-01T08:00:00.000Z' })
  before.setState('autosaveWorkout-two', { startDate: '2024-05-02T08:00:00.000Z' })
  before.clearState('autosaveWorkout-two')

  const after = await loadPage()
  expect(after.getState('subdomain')).toBe('migym')
  expect(after.getState('rol')).toBeUndefined()
  expect(after.getState('autosaveWorkout-one')).toEqual({ startDate: '2024-05-01T08:00:00.000Z' })
  expect(after.getState('autosaveWorkout-two')).toBeUndefined()
})

test('signing out forgets the account, also for the next reload, and leaves what the device knows', async () => {
  const before = await loadPage()
  before.setState('team-collaborators', [])
  before.setState('selected-chat', 'ana')
  before.setState('subdomain', 'migym')
  before.setState('rol', 'professional')
  before.forgetAccount()
  expect(before.getState('selected-chat')).toBeUndefined()
  expect(before.getState('rol')).toBe('professional')

  const after = await loadPage()
  expect(after.getState('team-collaborators')).toBeUndefined()
  expect(after.getState('subdomain')).toBe('migym')
})

test('a broken stored value counts as absent and harms no other', async () => {
  const before = await loadPage()
  before.setState('team-collaborators', [])
  before.setState('subdomain', 'migym')
  for (const [name, text] of Object.entries(localStorage)) {
    if (text === '[]') localStorage.setItem(name, '[{"_id":')
  }

  const after = await loadPage()
  expect(after.getState('team-collaborators')).toBeUndefined()
  expect(after.getState('subdomain')).toBe('migym')
})

test('works without the storage of the browser', async () => {
  const refuse = () => {
    throw new Error('refused')
  }
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  Object.defineProperty(globalThis, 'localStorage', { get: refuse, configurable: true })

  const { getState, setState, clearState } = await loadPage()
  setState('subdomain', 'migym')
  expect(getState('subdomain')).toBe('migym')
  clearState('subdomain')
  expect(getState('subdomain')).toBeUndefined()
})

test('a record that is changed in place and set again reaches its readers', async () => {
  const { getState, setState, clearState } = await loadPage()
  const marked = computed(() => getState('weekDaysToRepeat')?.filter(Boolean).length)
  expect(marked.value).toBeUndefined()

  const days = [false, true]
  setState('weekDaysToRepeat', days)
  expect(marked.value).toBe(1)
  days[2] = true
  setState('weekDaysToRepeat', days)
  expect(marked.value).toBe(2)
  clearState('weekDaysToRepeat')
  expect(marked.value).toBeUndefined()
})
