import { startLine } from '../line'

/** Starts a proxy for the database of this test file, which can fail. Servers get its `address` as their database. */
export async function databaseLine() {
  const { pathname, searchParams } = new URL(process.env.TEST_DATABASE_URL!)
  const line = await startLine(`${searchParams.get('host')}/.s.PGSQL.5432`)
  return { ...line, address: `postgres://korvana@127.0.0.1:${line.port}${pathname}` }
}
