import { setImmediate as tick } from 'node:timers/promises'
import { inGroups } from '../../groups'
import { queueKeyOf, queueNumberOf } from '../../limits/turns'
import { atWork, requesterOf, resume, resumeAfter, type Work } from '../../limits/work'
import { isInTime } from '../documents/sql'
import type { Database, Row } from './database'

/**
 * Batches equal queries of the same moment into one statement. After a restart, all pages ask the same few queries with
 * different values, and so do people who write to each other. Sending, planning and starting a query costs more than
 * answering it.
 */

interface Question {
  values: unknown[]
  work: Work
  answer(rows: Row[] | Promise<Row[]>): void
}

const mostAtOnce = 50
/** The waiting queries by SQL, for each queue of `turns.ts`: a batch takes its turn as one requester. */
const asked = new WeakMap<Database, Map<string, Question[]>[]>()

/** Like `database.query`, for a `SELECT` whose parameters are text, or are cast from text. */
export function readTogether<T extends Row>(database: Database, sql: string, values: unknown[]): Promise<T[]> {
  const queues = asked.get(database) ?? []
  asked.set(database, queues)
  const bySql = (queues[queueNumberOf(requesterOf(atWork()))] ??= new Map())
  const questions = bySql.get(sql) ?? []
  if (!questions.length) {
    bySql.set(sql, questions)
    void tick().then(() => {
      bySql.delete(sql)
      for (const some of inGroups(questions, mostAtOnce)) void ask(database, sql, some)
    })
  }
  return resumeAfter((work) => new Promise<Row[]>((answer) => questions.push({ values, work, answer }))) as Promise<T[]>
}

/** Batches the queries for single documents on a database server. */
export const askedTogether = (database: Database): Database => ({
  ...database,
  query: <T extends Row>(sql: string, values: unknown[] = []) =>
    (isForOne(sql) ? readTogether<T>(database, sql, values) : database.query<T>(sql, values)),
})

/** Only short queries, since all in a batch wait for each other. */
const isForOne = (sql: string) =>
  sql.length < 500 && /^SELECT id, version, doc::text .+( WHERE id = \$1| LIMIT 1)$/.test(sql)

interface Found extends Row {
  question: number
  isBegun: boolean
  /** Null if the query has found nothing. */
  isRow: true | null
}

async function ask(database: Database, sql: string, questions: Question[]): Promise<void> {
  const [first, ...others] = questions
  if (!first) return
  const requester = requesterOf(first.work)
  const isForOthers = others.some(({ work }) => queueKeyOf(requesterOf(work)) !== queueKeyOf(requester))
  await resume(isForOthers ? { ...first.work, requester: requester.forOthers() } : first.work)
  if (!others.length) return first.answer(database.query(sql, first.values))
  const given = JSON.stringify(questions.map(({ values }) => values))
  const found = await database.query<Found>(together(sql), [given]).catch(() => undefined)
  // One failing query must not fail the others, so each is repeated alone.
  if (!found) return questions.forEach((question) => void ask(database, sql, [question]))
  const answers = questions.map((): Row[] => [])
  const late = new Set<Question>()
  for (const row of found) {
    if (!row.isBegun) late.add(questions[row.question]!)
    else if (row.isRow) answers[row.question]!.push(row)
  }
  questions.forEach((question, place) => late.has(question) || question.answer(answers[place]!))
  return ask(database, sql, [...late])
}

/** Returns the SQL of a batch. It begins no query after 20 ms. The rest runs later, after others had their turn. */
const together = (sql: string) => `SELECT asked.question, asked."isBegun", answer.* FROM (
    SELECT given, number::int - 1 AS question, ${isInTime} AS "isBegun"
    FROM jsonb_array_elements($1::jsonb) WITH ORDINALITY AS every (given, number) OFFSET 0
  ) AS asked LEFT JOIN LATERAL (
    -- Each by itself: joined with the list, whole tables would be read.
    SELECT true AS "isRow", found.* FROM (
      ${sql.replace(/\$(\d+)/g, (_, number: string) => `(asked.given ->> ${Number(number) - 1})`)}
    ) AS found WHERE asked."isBegun" OFFSET 0
  ) AS answer ON true`
