import { folded } from '@/both/platform/collation'
import { isFound, nearestFirst, soughtBy } from '@/both/platform/search'

/** The rules of `DataGrid`, apart from its drawing. */

export type GridRow = { _id: string } | { id: string }
export const rowId = (row: GridRow): string => ('_id' in row ? row._id : row.id)

export interface GridColumn<Row> {
  /** Names the column, and the slot that draws its cells where text is not enough. */
  id: string
  /** A column can be sorted when it has both a header and a value. */
  header?: string
  /** What the column is sorted by and searched in: numbers compare as numbers, texts as a Spanish reader sorts them. */
  value?(row: Row): string | number | undefined
  /** What the cell says, when it is not the value itself: a day for the instant by which it is sorted. */
  text?(row: Row): string
  /** The ids of the trainers whom the text names. Their faces stand before it. */
  trainers?(row: Row): readonly string[]
  /** Of people's names: browsers leave them as they are. */
  translate?: 'no'
  /** Set flush right, so that amounts can be compared. */
  isAmount?: boolean
  /** Free text, which takes the room that the other columns leave. */
  prose?: boolean
  /** Left out of the search. */
  unsearched?: boolean
  /** Searched, but never shown. */
  hidden?: boolean
  /**
   * Where the cell stands in the list that a phone shows: the row's own line, a line under it, its picture, its end, or
   * nowhere. A cell is a line of text unless said otherwise.
   */
  phone?: 'title' | 'text' | 'picture' | 'end' | 'none'
  /** On a phone the line begins with the header, which says what the text is. */
  labelled?: boolean
  /** The rows that do without the line there, as it goes without saying. */
  isSpare?(row: Row): boolean
}

export interface GridSort {
  column: string
  descending: boolean
}

export const shownText = <Row>({ text, value }: GridColumn<Row>, row: Row): string =>
  text?.(row) ?? String(value?.(row) ?? '')

/** What the search looks through, for each row. */
export function searchTexts<Row>(rows: readonly Row[], columns: readonly GridColumn<Row>[]): string[] {
  const searched = columns.filter(({ unsearched }) => !unsearched)
  return rows.map((row) =>
    folded(searched.map((column) => `${column.value?.(row) ?? ''}\n${column.text?.(row) ?? ''}`).join('\n')))
}

/** Nearest first by the row's title. */
export function found<Row>(
  rows: readonly Row[], texts: readonly string[], typed: string, title?: GridColumn<Row>,
): readonly Row[] {
  const sought = soughtBy(typed)
  const matching = rows.filter((_, index) => isFound(sought, texts[index] ?? ''))
  return title ? nearestFirst(matching, typed, (row) => shownText(title, row)) : matching
}

const spanish = new Intl.Collator('es')

/** Rows without a value count as the lowest. */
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

/** The rows as they are now, each where it stood before; new ones come last. */
export function inTheirPlaces<Row extends GridRow>(before: readonly Row[], now: readonly Row[]): readonly Row[] {
  const left = new Map(now.map((row) => [rowId(row), row]))
  const stayed = before.flatMap((row) => {
    const current = left.get(rowId(row))
    return current && left.delete(rowId(row)) ? [current] : []
  })
  return [...stayed, ...left.values()]
}

/** The numbers of the page links: so many at most, with the current page in their middle where there is room. */
export function pageLinks(page: number, count: number, most: number): number[] {
  const length = Math.min(most, count)
  const first = Math.max(1, Math.min(page - Math.floor(most / 2), count - length + 1))
  return Array.from({ length }, (_, index) => first + index)
}
