import { expect, it } from 'vitest'
import { dialogIds } from '@/client/platform/dialogs/dialogIds'
import { sourceText } from '@/imports/styles/sourceText'

/** The compiler knows templates and dialogs by two lists. This is what it cannot see of them. */

const sources = await sourceText()
const found = (pattern: RegExp) => [...sources.matchAll(pattern)].map(([, ...parts]) => parts)

it('every dialog that can be opened is drawn by exactly one file', () => {
  const drawn = found(/<[A-Z]\w*Dialog\s(?:[^>]*?\s)?id="(\w+)"/g).flat()
  expect(drawn.sort()).toEqual(dialogIds.toSorted())
})

it('every template is called as its file is, and something asks for it', () => {
  const templates = found(/^ {2}(\w+): \(\) => import\('\..*\/(\w+)\.vue'\),$/gm)
  const askedFor = found(/\b(?:page|main|program|library|renderIn|loadTemplate)\('(\w+)'(?:, '(\w+)')?\)/g).flat()
  expect(templates.filter(([name, file]) => name !== file)).toEqual([])
  expect(new Set(templates.map(([name]) => name))).toEqual(new Set(askedFor.filter(Boolean)))
})
