import { randomUUID } from 'node:crypto'
import pg from 'pg'
import { inject } from 'vitest'

// Each test file has a database of its own.
const address = inject('postgres')
const name = `test_${randomUUID().replaceAll('-', '')}`
const client = new pg.Client({ connectionString: address })
await client.connect()
await client.query(`CREATE DATABASE ${name}`)
await client.end()
process.env.TEST_DATABASE_URL = address.replace('/postgres?', `/${name}?`)
