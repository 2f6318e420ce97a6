const mostPrepared = 1000

/** Names the statements that are worth preparing: frequent ones, whose plan does not depend on their values. */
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
