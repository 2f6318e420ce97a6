// Checks types, lint and format, without running tests.
import { startChecks, tell } from './checks.mjs'
import { install, root } from './prepare.mjs'

process.chdir(root)
await install()
const results = await Promise.all(startChecks())
results.forEach(tell)
process.exit(results.every(({ passed }) => passed) ? 0 : 1)
