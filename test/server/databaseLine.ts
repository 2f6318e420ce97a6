import { startLine } from '../line'

/** A way of its own to the database of this test file; `address` is what a server is given for it. */
export async function databaseLine() {
  const { pathname, searchParams } = new URL(process.env.TEST_DATABASE_URL!)
  const line = await startLine(`${searchParams.get('host')}/.s.PGSQL.5432`)
  return { ...line, address: `postgres://korvana@127.0.0.1:${line.port}${pathname}` }
}
