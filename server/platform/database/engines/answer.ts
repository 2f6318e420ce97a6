import type { Row } from './database'

/** Parses the messages of PostgreSQL's protocol that the embedded database returns, as far as we need them. */

export interface DatabaseError extends Error {
  severity?: string
  code?: string
}

export interface Answer {
  rows: Row[]
  error?: DatabaseError
}

interface Column {
  name: string
  read(text: string): unknown
}

const kinds = { row: 'D'.charCodeAt(0), columns: 'T'.charCodeAt(0), error: 'E'.charCodeAt(0) }

/** By PostgreSQL's type ids. Values of all other types stay text. */
const readers: Record<number, Column['read']> = {
  16: (text) => text === 't',
  ...Object.fromEntries([20, 21, 23, 26, 700, 701].map((type) => [type, Number])),
  ...Object.fromEntries([114, 3802].map((type) => [type, JSON.parse])),
}

/** Other fields of an error may contain people's data. */
const errorFields: Record<string, string> = { V: 'severity', C: 'code', M: 'message' }

export function readAnswer({ buffer, byteOffset, length }: Uint8Array): Answer {
  const bytes = Buffer.from(buffer, byteOffset, length)
  const answer: Answer = { rows: [] }
  let columns: Column[] = []
  for (let start = 0; start < length;) {
    const end = start + 1 + bytes.readInt32BE(start + 1)
    const content = start + 5
    if (bytes[start] === kinds.row) answer.rows.push(readRow(bytes, content, columns))
    else if (bytes[start] === kinds.columns) columns = readColumns(bytes, content)
    else if (bytes[start] === kinds.error) answer.error ??= readError(bytes.toString('utf8', content, end))
    start = end
  }
  return answer
}

function readRow(bytes: Buffer, content: number, columns: Column[]): Row {
  const row: Row = {}
  let place = content + 2
  for (const { name, read } of columns) {
    const length = bytes.readInt32BE(place)
    place += 4
    row[name] = length < 0 ? null : read(bytes.toString('utf8', place, place + length))
    place += Math.max(length, 0)
  }
  return row
}

function readColumns(bytes: Buffer, content: number): Column[] {
  let place = content + 2
  return Array.from({ length: bytes.readInt16BE(content) }, () => {
    const end = bytes.indexOf(0, place)
    const name = bytes.toString('utf8', place, end)
    // After the name come the table, the column's number, the type, its size, its modifier and the format.
    place = end + 19
    return { name, read: readers[bytes.readInt32BE(end + 7)] ?? String }
  })
}

function readError(text: string): DatabaseError {
  const fields = text.split('\0').filter(Boolean).flatMap((field) => {
    const name = errorFields[field[0]!]
    return name ? [[name, field.slice(1)]] : []
  })
  return errorOf(Object.fromEntries(fields) as DatabaseError)
}

export const errorOf = ({ message, ...others }: { message: string }): DatabaseError =>
  Object.assign(new Error(message), others)
