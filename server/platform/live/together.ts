import type { Database, Row } from '../database/database'

/**
 * Pages that come back after a restart all ask the same few questions, each with values of its own, and to plan a
 * question costs more than to answer it. So those that are asked in the same moment go as one statement.
 */

interface Question {
  values: unknown[]
  answer(rows: Row[] | Promise<Row[]>): void
}

const mostAtOnce = 50
const asked = new WeakMap<Database, Map<string, Question[]>>()

/** Like `database.query`, for a SELECT whose parameters are texts, or are cast from them. */
export function readTogether<T extends Row>(database: Database, sql: string, values: unknown[]): Promise<T[]> {
  const bySql = asked.get(database) ?? new Map<string, Question[]>()
  asked.set(database, bySql)
  const questions = bySql.get(sql) ?? []
  if (!questions.length) {
    bySql.set(sql, questions)
    setImmediate(() => {
      bySql.delete(sql)
      while (questions.length) void ask(database, sql, questions.splice(0, mostAtOnce))
    })
  }
  return new Promise<Row[]>((answer) => questions.push({ values, answer })) as Promise<T[]>
}

async function ask(database: Database, sql: string, questions: Question[]): Promise<void> {
  const alone = () => questions.forEach(({ values, answer }) => answer(database.query(sql, values)))
  if (questions.length === 1) return alone()
  const each = sql.replace(/\$(\d+)/g, (_, number: string) => `(asked.given ->> ${Number(number) - 1})`)
  const all = `SELECT asked.number::int AS question, answer.*
    FROM jsonb_array_elements($1::jsonb) WITH ORDINALITY AS asked (given, number), LATERAL (${each}) AS answer`
  // One question that cannot be answered must not fail the others.
  const rows = await database.query<{ question: number }>(all, [JSON.stringify(questions.map(({ values }) => values))])
    .catch(alone)
  if (!rows) return
  const answers = questions.map((): Row[] => [])
  for (const row of rows) answers[row.question - 1]!.push(row)
  questions.forEach(({ answer }, index) => answer(answers[index]!))
}
