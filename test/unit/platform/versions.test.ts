import { expect, it } from 'vitest'
import { changedBy, expectOpened, versionOf } from '@/both/platform/versions'

const [before, pressed, arrived, later] = [1, 2, 3, 4].map((hour) => `2026-05-04T0${hour}:00:00.000Z`)
const marks = { newId: () => '', version: 'seed' }
const onPage = changedBy({ ...marks, at: pressed! })
const stored = changedBy({ ...marks, at: arrived! })
const another = changedBy({ ...marks, version: 'other', at: later! })

it.each([
  ["one's own change, whose answer is yet to come", versionOf(onPage), stored, true],
  ['what a page of the version before has opened', stored.updatedAt, stored, true],
  ['a record that nothing has changed yet', versionOf({}), {}, true],
  ['what was stored before there were marks', versionOf({ updatedAt: before }), { updatedAt: before }, true],
  ["somebody else's change", versionOf(stored), another, false],
  ['a change by a process of the version before', versionOf(stored), { ...stored, updatedAt: later }, false],
  ['the first change of all', versionOf({}), stored, false],
])('Saving a record refuses to overwrite only what others have changed since: %s', (_, opened, record, isSame) => {
  const save = () => expectOpened(record, opened)
  if (isSame) save()
  else expect(save).toThrow('Se han guardado otros cambios')
})
