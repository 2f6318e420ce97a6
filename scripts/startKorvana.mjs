import { build, install, root } from './prepare.mjs'

process.chdir(root)
await install()
await build()
process.setSourceMapsEnabled(true)
// In this very process, so that signals and the exit code are the server's own.
const [, , program = 'main'] = process.argv
await import(`../build/server/${program}.js`)
