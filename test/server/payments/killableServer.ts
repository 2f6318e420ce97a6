import { readSettings } from '@/server/platform/settings'
import { startServer } from '@/server/server'

/** A server in a process of its own, which a test can kill. */
const { address } = await startServer(readSettings(process.env), { idle: true })
console.log(`Listening at ${address} now`)
