import { expect, it } from 'vitest'
import { foundBy } from '@/both/platform/search'

const names = [
  'Aceite de oliva virgen', 'Arroz', 'Huevo de gallina entero', 'Jamón cocido (York)', 'Limones', 'Nuez',
  'Pan integral', 'Pechuga de pollo a la plancha', 'Pechuga empanada', 'Press de banca con barra', 'Press de banca',
  'Remo con barra', 'Barra fija: dominadas', 'Embarrado', 'Sentadilla búlgara',
]
const find = (typed: string) => foundBy(names, typed, String)

it.each([
  ['press banca', ['Press de banca con barra', 'Press de banca']],
  ['banca press', ['Press de banca con barra', 'Press de banca']],
  ['REMO BARRA', ['Remo con barra']],
  ['huevos', ['Huevo de gallina entero']],
  ['aceite oliva', ['Aceite de oliva virgen']],
  ['aceite con oliva', ['Aceite de oliva virgen']],
  ['pechugas pollo', ['Pechuga de pollo a la plancha']],
  ['nueces', ['Nuez']],
  ['arroces', ['Arroz']],
  ['limón', ['Limones']],
  ['jamon york', ['Jamón cocido (York)']],
  ['sentadillas bulgaras', ['Sentadilla búlgara']],
  ['press militar', []],
  ['', names],
  [' de ', names.filter((name) => name.includes(' de '))],
])('A search for "%s" finds what is meant', (typed, found) => expect(find(typed)).toEqual(found))

it('Names that begin with the typed text come first, then names that contain it as a whole word', () => {
  expect(find('barra')).toEqual(['Barra fija: dominadas', 'Press de banca con barra', 'Remo con barra', 'Embarrado'])
  expect(find('pan')).toEqual(['Pan integral', 'Pechuga empanada'])
})

it('A long text that was pasted is searched by its first words', () => {
  const twelve = 'uno dos tres cuatro cinco seis siete ocho nueve diez once doce'
  expect(foundBy([twelve], `${twelve} trece`, String)).toEqual([twelve])
})
