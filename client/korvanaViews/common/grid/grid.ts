import { folded } from '@/both/platform/collation'
import { isFound, nearestFirst, parseSearch } from '@/both/platform/search'

/** The rules of `DataGrid`, without its rendering. */

export type GridRow = { _id: string } | { id: string }
export const rowId = (row: GridRow): string => ('_id' in row ? row._id : row.id)

export interface GridColumn<Row> {
  /** Names the column, and the slot that renders its cells where text is not enough. */
  id: string
  /** Columns with both a header and a value can be sorted. */
  header?: string
  /** Returns the value for sorting and searching. Numbers compare as numbers, texts as a Spanish reader sorts them. */
  value?(row: Row): string | number | undefined
  /** Returns the cell's text if it is not the value itself, such as the day of an instant. */
  text?(row: Row): string
  /** Returns the ids of the trainers whom the text names. Their faces stand before it. */
  trainers?(row: Row): readonly string[]
  /** For people's names, which browsers must not translate. */
  translate?: 'no'
  /** True to align amounts at the right, so that they can be compared. */
  isAmount?: boolean
  /** True for free text, which takes the room that the other columns leave. */
  prose?: boolean
  /** True to leave the column out of the search. */
  unsearched?: boolean
  /** True for a column that is searched, but never shown. */
  hidden?: boolean
  /** The cell's place in a phone's list: the row's title, a line below (the default), its picture, its end or none. */
  phone?: 'title' | 'text' | 'picture' | 'end' | 'none'
  /** True if a phone shows the header before the text, to say what it is. */
  labelled?: boolean
  /** True for rows in which a phone leaves the line out, since it goes without saying. */
  isRedundant?(row: Row): boolean
}

export interface GridSort {
  column: string
  descending: boolean
}

export const shownText = <Row>({ text, value }: GridColumn<Row>, row: Row): string =>
  text?.(row) ?? String(value?.(row) ?? '')

/** Returns the searchable text of each row. */
export function searchTexts<Row>(rows: readonly Row[], columns: readonly GridColumn<Row>[]): string[] {
  const searched = columns.filter(({ unsearched }) => !unsearched)
  return rows.map((row) =>
    folded(searched.map((column) => `${column.value?.(row) ?? ''}\n${column.text?.(row) ?? ''}`).join('\n')))
}

/** Returns the rows that match the search. Those whose title is nearest to it come first. */
export function found<Row>(
  rows: readonly Row[], texts: readonly string[], typed: string, title?: GridColumn<Row>,
): readonly Row[] {
  const search = parseSearch(typed)
  const matching = rows.filter((_, index) => isFound(search, texts[index] ?? ''))
  return title ? nearestFirst(matching, typed, (row) => shownText(title, row)) : matching
}

const spanish = new Intl.Collator('es')

/** Returns the rows sorted by a column. Rows without a value count as the lowest. */
export function sorted<Row>(rows: readonly Row[], { value }: GridColumn<Row>, descending: boolean): Row[] {
  const direction = descending ? -1 : 1
  return rows
    .map((row) => ({ row, value: value?.(row) ?? '' }))
    .sort(({ value: a }, { value: b }) => {
      const order = typeof a === 'number' && typeof b === 'number' ? a - b : spanish.compare(String(a), String(b))
      return direction * order
    })
    .map(({ row }) => row)
}

/** Returns the current rows in their former order. New ones come last. */
export function keepOrder<Row extends GridRow>(before: readonly Row[], now: readonly Row[]): readonly Row[] {
  const left = new Map(now.map((row) => [rowId(row), row]))
  const stayed = before.flatMap((row) => {
    const current = left.get(rowId(row))
    return current && left.delete(rowId(row)) ? [current] : []
  })
  return [...stayed, ...left.values()]
}

/** Returns the numbers of the page links: at most `most`, with the current page in the middle where there is room. */
export function pageLinks(page: number, count: number, most: number): number[] {
  const length = Math.min(most, count)
  const first = Math.max(1, Math.min(page - Math.floor(most / 2), count - length + 1))
  return Array.from({ length }, (_, index) => first + index)
}
