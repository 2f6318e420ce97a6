import { parse, type PGlite, protocol } from '@electric-sql/pglite'
import type { Row } from './database'

/**
 * The embedded database's own `query` goes into the database six times for one statement, and has it planned anew at
 * every call. Here it goes in twice, and what every write needs is planned once: that takes far less time.
 */

const { serialize } = protocol

const mostPrepared = 1000

/** Names the statements to prepare: their plan does not depend on their values, and each is needed again and again. */
export function statementNames() {
  const names = new Map<string, string>()
  return (sql: string): string | undefined => {
    const known = names.get(sql)
    if (known || names.size >= mostPrepared || !isAlwaysAlike(sql)) return known
    const name = `statement${names.size}`
    names.set(sql, name)
    return name
  }
}

const isAlwaysAlike = (sql: string) =>
  /^(BEGIN$|COMMIT$|INSERT |SELECT asked\.)/.test(sql) || / WHERE id = \$1( FOR UPDATE)?$/.test(sql)
  || (sql.length < 2000 && /^WITH part0 | LIMIT 1$/.test(sql))

const isPlain = (value: unknown) => value === null || typeof value === 'string' || typeof value === 'number'

export interface Failure {
  severity?: string
  params?: unknown
}

export const hasEnded = ({ severity }: Failure) => severity === 'PANIC'

/** The ways to run a statement and a script. Each must wait until the one before has ended. */
export function statementsOf(database: PGlite) {
  const nameOf = statementNames()
  const prepared = new Set<string>()
  const sync = () => database.execProtocolStream(serialize.sync())

  async function send(...messages: Uint8Array[]) {
    const answers = await database.execProtocolStream(Buffer.concat(messages)).catch(async (error: Failure) => {
      // Spoken to after its end, the database would spin for ever, and the whole process with it.
      if (!hasEnded(error)) await sync()
      throw error
    })
    await sync()
    return answers
  }

  async function prepare(name: string, text: string): Promise<void> {
    await send(serialize.parse({ name, text }))
    prepared.add(name)
  }

  async function query<T extends Row>(text: string, values: unknown[] = []): Promise<T[]> {
    if (!values.every(isPlain)) return (await database.query<T>(text, values)).rows
    const statement = nameOf(text) ?? ''
    if (statement && !prepared.has(statement)) await prepare(statement, text)
    const answers = await send(
      ...(statement ? [] : [serialize.parse({ text })]),
      serialize.bind({ statement, values: values.map((value) => value?.toString() ?? null) }),
      serialize.describe({ type: 'P' }),
      serialize.execute({}),
    )
    return (parse.parseResults(answers, database.parsers)[0]?.rows ?? []) as T[]
  }

  return { query, run: async (script: string) => void (await send(serialize.query(script))) }
}
