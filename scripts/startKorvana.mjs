import { build, install, root } from './prepare.mjs'

process.chdir(root)
await install()
await build()
process.setSourceMapsEnabled(true)
// In this very process, so that signals and the exit code are the server's own.
await import(process.argv[2] === 'demo' ? '../build/server/demo.js' : '../build/server/main.js')
