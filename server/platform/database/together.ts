import { setImmediate as tick } from 'node:timers/promises'
import { atWork, carriedOn, goOn } from '../work'
import type { Database, Row } from './database'

/**
 * Pages that come back after a restart all ask the same few questions, each with values of its own, and so do people
 * who write to each other. To send, plan and begin a question costs more than to answer it: so those that are asked in
 * the same moment go as one statement.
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
    // Who was first stands for them all.
    const work = atWork()
    void tick().then(() => goOn(work)).then(() => {
      bySql.delete(sql)
      while (questions.length) void ask(database, sql, questions.splice(0, mostAtOnce))
    })
  }
  return carriedOn(() => new Promise<Row[]>((answer) => questions.push({ values, answer }))) as Promise<T[]>
}

/** A database server that is asked together for all single documents. */
export const askedTogether = (database: Database): Database => ({
  ...database,
  query: <T extends Row>(sql: string, values: unknown[] = []) =>
    (isForOne(sql) ? readTogether<T>(database, sql, values) : database.query<T>(sql, values)),
})

/** Only short questions: all who ask wait for each other. */
const isForOne = (sql: string) =>
  sql.length < 500 && /^SELECT id, version, doc::text .+( WHERE id = \$1| LIMIT 1)$/.test(sql)

async function ask(database: Database, sql: string, questions: Question[]): Promise<void> {
  const alone = () => questions.forEach(({ values, answer }) => answer(database.query(sql, values)))
  if (questions.length === 1) return alone()
  const each = sql.replace(/\$(\d+)/g, (_, number: string) => `(asked.given ->> ${Number(number) - 1})`)
  const all = `SELECT asked.number::int AS question, answer.*
    FROM jsonb_array_elements($1::jsonb) WITH ORDINALITY AS asked (given, number),
      -- Each by itself: joined with the list, whole tables would be read.
      LATERAL (SELECT * FROM (${each}) AS found OFFSET 0) AS answer`
  // One question that cannot be answered must not fail the others.
  const rows = await database.query<{ question: number }>(all, [JSON.stringify(questions.map(({ values }) => values))])
    .catch(alone)
  if (!rows) return
  const answers = questions.map((): Row[] => [])
  for (const row of rows) answers[row.question - 1]!.push(row)
  questions.forEach(({ answer }, index) => answer(answers[index]!))
}
