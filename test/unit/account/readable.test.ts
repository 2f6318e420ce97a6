import { expect, it } from 'vitest'
import { contrast, readableText } from '@/both/readable'
import { presets } from '@/client/korvanaViews/loggedIn/professional/account/partials/themes'

it.each(presets)('Texts on the ready-made theme $label are readable', ({ main, text }) => {
  expect(contrast(main, readableText(main, text))).toBeGreaterThanOrEqual(4.5)
})

it.each([
  ['as chosen where it reads well', '#0f766e', '#ffffff', '#ffffff'],
  ['as chosen where white cannot get any lighter', '#f02300', '#ffffff', '#ffffff'],
  ['a little darker in its own tone', '#f02300', '#2e2222', '#120e0e'],
  ['black or white instead of one that cannot be told from the colour', '#ffea13', '#ffffff', '#171c21'],
])('The text colour of a studio is shown %s', (_, background, text, shown) => {
  expect(readableText(background, text)).toBe(shown)
})
