import { expect, it } from 'vitest'
import {
  found,
  type GridColumn,
  keepOrder,
  pageLinks,
  searchTexts,
  sorted,
} from '@/client/korvanaViews/common/grid/grid'

interface Row {
  _id: string
  name: string
  email: string
  month?: number
}
const row = (name: string, month?: number): Row => ({ _id: name, name, email: `${name.length}@correo.example`, month })
const name: GridColumn<Row> = { id: 'name', header: 'Nombre', value: (each) => each.name }
const email: GridColumn<Row> = { id: 'email', hidden: true, value: (each) => each.email }
const month: GridColumn<Row> = { id: 'month', value: (each) => each.month, text: () => 'cada mes', unsearched: true }
const names = (rows: readonly Row[]) => rows.map((each) => each.name)

const rows = [row('Íñigo', 75), row('ZOE', 9), row('ana maría', 25), row('Núria')]

it('The search of a grid finds texts of hidden columns too, and ignores case and accents', () => {
  const texts = searchTexts(rows, [name, email, month])
  const search = (text: string) => names(found(rows, texts, text))
  expect(search('INIGO')).toEqual(['Íñigo'])
  expect(search('maria')).toEqual(['ana maría'])
  expect(search('3@correo')).toEqual(['ZOE'])
  expect(search('zoe3')).toEqual([])
  expect(search('cada mes')).toEqual([])
})

it('A grid sorts texts in Spanish order and numbers by size, and rows without a number are the lowest', () => {
  expect(names(sorted(rows, name, false))).toEqual(['ana maría', 'Íñigo', 'Núria', 'ZOE'])
  expect(names(sorted(rows, month, false))).toEqual(['Núria', 'ZOE', 'ana maría', 'Íñigo'])
  expect(names(sorted(rows, month, true))).toEqual(['Íñigo', 'ana maría', 'ZOE', 'Núria'])
})

it('Rows of a grid keep their places while others are changed, added or removed', () => {
  const [inigo, zoe, ana, nuria] = rows as [Row, Row, Row, Row]
  const now = [nuria, { ...ana, month: 100 }, inigo]
  expect(keepOrder([inigo, zoe, ana], now)).toEqual([inigo, { ...ana, month: 100 }, nuria])
})

it('A grid links the pages around the current one, and as many at both ends', () => {
  expect(pageLinks(1, 3, 5)).toEqual([1, 2, 3])
  expect(pageLinks(2, 20, 5)).toEqual([1, 2, 3, 4, 5])
  expect(pageLinks(9, 20, 5)).toEqual([7, 8, 9, 10, 11])
  expect(pageLinks(20, 20, 3)).toEqual([18, 19, 20])
})
