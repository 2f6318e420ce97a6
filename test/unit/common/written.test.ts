import { expect, it } from 'vitest'
import { passagesOf } from '@/client/korvanaViews/common/screen/written'

const text = (words: string) => ({ type: 'text', text: words })
const heading = (words: string) => ({ type: 'heading', text: words })

it.each([
  ['lists with their heads', 'Ingredientes\n- 200 g de arroz\n-2 huevos\n• Sal\n\nPreparación:\n1. Cuece\n2) Sirve', [
    heading('Ingredientes'),
    { type: 'list', items: [
      { amount: '200 g', text: ' de arroz' }, { amount: '2', text: ' huevos' }, { amount: undefined, text: 'Sal' },
    ] },
    heading('Preparación:'),
    { type: 'list', start: 1, items: [{ text: 'Cuece' }, { text: 'Sirve' }] },
  ]],
  ['a list that goes on after a remark', '1. Bate\nSin prisa.\n2. Hornea', [
    { type: 'list', start: 1, items: [{ text: 'Bate' }] }, text('Sin prisa.'),
    { type: 'list', start: 2, items: [{ text: 'Hornea' }] },
  ]],
  ['paragraphs in their lines', 'Media hora.\nSin pausa.\n\n1.5 km al final', [
    text('Media hora.\nSin pausa.'), text('1.5 km al final'),
  ]],
  ['nothing', '', []],
])('reads %s', (_, written, passages) => {
  expect(passagesOf(written)).toEqual(passages)
})
