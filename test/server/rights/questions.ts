import type { Database, Row } from '@/server/platform/database/engines/database'

interface Plan {
  'Node Type': string
  'Relation Name'?: string
  'Index Cond'?: string
  'Filter'?: string
  'Plans'?: Plan[]
}

/** Tables that are always short: mails are deleted once they are sent. */
const shortTables = new Set(['mails'])

/**
 * Records all queries of the server. The returned function lists the new ones that scan a whole table, and so get
 * slower every day. The embedded database scans a table only if no index helps, even a small one.
 */
export function slowQueries(database: Database): () => Promise<string[]> {
  if (database.shared) return async () => []
  const { query, hold } = database
  const known = new Set<string>()
  const fresh = new Map<string, unknown[] | undefined>()
  const heard = (ask: Database['query']): Database['query'] => (sql, values) => {
    if (!known.has(sql) && /^\s*(SELECT|WITH|UPDATE|DELETE)\b/.test(sql)) fresh.set(sql, values)
    known.add(sql)
    return ask(sql, values)
  }
  database.query = heard(query)
  database.hold = async () => {
    const held = await hold()
    return { ...held, query: heard(held.query) }
  }

  return async () => {
    const found: string[] = []
    for (const [sql, values] of fresh) {
      const [row] = await query<Row & { 'QUERY PLAN': { Plan: Plan }[] }>(`EXPLAIN (FORMAT JSON) ${sql}`, values)
      const tables = row!['QUERY PLAN'].flatMap(({ Plan }) => scannedTables(Plan))
      for (const table of tables) found.push(`reads ${table} through: ${sql}`)
    }
    fresh.clear()
    return found
  }
}

function scannedTables(plan: Plan): string[] {
  const { 'Node Type': type, 'Relation Name': table, 'Index Cond': found, 'Filter': filter, 'Plans': parts = [] } = plan
  // An index without a condition gives only the order in which all documents are read.
  const isThrough = type === 'Seq Scan' || (type.startsWith('Index') && filter && !found)
  return [...(table && isThrough && !shortTables.has(table) ? [table] : []), ...parts.flatMap(scannedTables)]
}
