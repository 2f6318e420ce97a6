import { parse, type PGlite, protocol } from '@electric-sql/pglite'
import type { Row } from './database'

/**
 * The embedded database's own `query` goes into the database six times for one statement, and has it planned anew at
 * every call. Here it goes in twice, and what every write needs is planned once: that takes far less time.
 */

const { serialize } = protocol

/** Their plan does not depend on their values, and there are only a few for each collection. */
const isAlwaysAlike = (sql: string) => /^(BEGIN$|COMMIT$|INSERT )/.test(sql) || sql.endsWith(' WHERE id = $1')

const isPlain = (value: unknown) => value === null || typeof value === 'string' || typeof value === 'number'

export interface Failure {
  severity?: string
  params?: unknown
}

export const hasEnded = ({ severity }: Failure) => severity === 'PANIC'

/** The ways to run a statement and a script. Each must wait until the one before has ended. */
export function statementsOf(database: PGlite) {
  const names = new Map<string, string>()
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

  async function prepare(text: string): Promise<string> {
    const name = `statement${names.size}`
    await send(serialize.parse({ name, text }))
    names.set(text, name)
    return name
  }

  async function query<T extends Row>(text: string, values: unknown[] = []): Promise<T[]> {
    if (!values.every(isPlain)) return (await database.query<T>(text, values)).rows
    const statement = isAlwaysAlike(text) ? names.get(text) ?? (await prepare(text)) : ''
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
