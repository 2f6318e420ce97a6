import { build, install, root } from './prepare.mjs'

process.chdir(root)
await install()
await build()
process.setSourceMapsEnabled(true)
// Runs the server in this process, so that it gets the signals, and its exit code is that of the process.
const [, , program = 'main'] = process.argv
await import(`../build/server/${program}.js`)
