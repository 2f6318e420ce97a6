import { expect, it } from 'vitest'
import { dialogIds } from '@/client/platform/dialogs/dialogIds'
import { sourceText } from '@/imports/styles/sourceText'

/** Checks what the compiler cannot see of the lists of templates and dialogs. */

const sources = await sourceText()
const found = (pattern: RegExp) => [...sources.matchAll(pattern)].map(([, ...parts]) => parts)

it('Every dialog that can be opened is in exactly one file', () => {
  const drawn = found(/<[A-Z]\w*Dialog\s(?:[^>]*?\s)?id="(\w+)"/g).flat()
  expect(drawn.sort()).toEqual(dialogIds.toSorted())
})

it('Every template has the name of its file, and is used', () => {
  const templates = found(/^ {2}(\w+): \(\) => import\('\..*\/(\w+)\.vue'\),$/gm)
  const askedFor = found(/\b(?:page|main|program|library|renderIn|loadTemplate)\('(\w+)'(?:, '(\w+)')?\)/g).flat()
  expect(templates.filter(([name, file]) => name !== file)).toEqual([])
  expect(new Set(templates.map(([name]) => name))).toEqual(new Set(askedFor.filter(Boolean)))
})
