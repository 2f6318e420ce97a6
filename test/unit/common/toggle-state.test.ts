import { beforeEach, expect, it, vi } from 'vitest'
import { StateToggler } from '@/imports/scripts/modules/toggle-state'

const stored = new Map<string, string>()

beforeEach(() => {
  stored.clear()
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => stored.get(name) ?? null,
    setItem: (name: string, text: string) => stored.set(name, text),
  })
})

function restored() {
  const classList = new Set<string>()
  StateToggler.restoreState({ classList })
  return [...classList]
}

it('A layout state is restored if it was switched on, and not off again', () => {
  for (const name of ['aside-collapsed', 'aside-float', 'aside-hover']) StateToggler.addState(name)
  StateToggler.removeState('aside-float')
  StateToggler.removeState('never-there')
  expect(restored()).toEqual(['aside-collapsed', 'aside-hover'])
})

it('A layout state that was added twice stays on after one removal', () => {
  StateToggler.addState('aside-collapsed')
  StateToggler.addState('aside-collapsed')
  StateToggler.removeState('aside-collapsed')
  expect(restored()).toEqual(['aside-collapsed'])
})

it.each(['{"a":1}', 'aside-collapsed', '"text"'])('A stored value that is no list is replaced: %s', (text) => {
  stored.set('jq-toggleState', text)
  StateToggler.removeState('aside-collapsed')
  expect(restored()).toEqual([])
  StateToggler.addState('aside-collapsed')
  expect(restored()).toEqual(['aside-collapsed'])
})
