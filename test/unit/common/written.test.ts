import { expect, it } from 'vitest'
import { passagesOf } from '@/client/korvanaViews/common/screen/written'

const text = (words: string) => ({ type: 'text', text: words })
const heading = (words: string) => ({ type: 'heading', text: words })

const bullets = (...items: (string | [amount: string, rest: string])[]) => ({
  type: 'list', isNumbered: false,
  items: items.map((item) => (typeof item === 'string' ? { text: item } : { amount: item[0], text: item[1] })),
})
const steps = (...items: [number: string, step: string][]) =>
  ({ type: 'list', isNumbered: true, items: items.map(([number, step]) => ({ number, text: step })) })

it.each([
  ['lists with their heads', 'Ingredientes\n- 200 g de arroz\n-2 huevos\n• Sal\n\nPreparación:\n1. Cuece\n2) Sirve', [
    heading('Ingredientes'), bullets(['200 g', ' de arroz'], ['2', ' huevos'], 'Sal'),
    heading('Preparación:'), steps(['1', 'Cuece'], ['2', 'Sirve']),
  ]],
  ['a list that goes on after a remark', '1. Bate\nSin prisa\n2. Hornea\n- 1 taza de harina\nintegral\n- Sal', [
    steps(['1', 'Bate']), text('Sin prisa'), steps(['2', 'Hornea']),
    bullets(['1', ' taza de harina']), text('integral'), bullets('Sal'),
  ]],
  ['steps by the numbers that others refer to', '3. Tres\n2. Dos\n0. Ya', [
    steps(['3', 'Tres'], ['2', 'Dos'], ['0', 'Ya']),
  ]],
  ['figures that are no amounts', '- 12:30 Comer\n- 600 123 456\n- 3x10 saltos\n- 1,5-2 kg\n- 125 g 0% grasa', [
    bullets('12:30 Comer', '600 123 456', '3x10 saltos', ['1,5-2 kg', ''], ['125 g', ' 0% grasa']),
  ]],
  ['paragraphs in their lines', 'Media hora.\nSin pausa.\n-----\n\n1.5 km al final', [
    text('Media hora.\nSin pausa.\n-----'), text('1.5 km al final'),
  ]],
  ['nothing', '', []],
])('A written text is divided into its parts: %s', (_, written, passages) => {
  expect(passagesOf(written)).toEqual(passages)
})
