// Runs the benchmarks on this machine, and prints each figure as `name: value`. With arguments, runs only the parts
// that they name: `npm run bench -- clients`.
import { readdirSync } from 'node:fs'
import { bundle } from './bundle.mjs'
import { build, install, root } from './prepare.mjs'

process.chdir(root)
await install()
await build()

const chosen = process.argv.slice(2)
const parts = readdirSync('test/bench')
  .flatMap((file) => /^(.+)\.bench\.ts$/.exec(file)?.[1] ?? [])
  .filter((part) => !chosen.length || chosen.includes(part))
await bundle(parts.map((part) => `test/bench/${part}.bench.ts`), 'build/bench')
for (const part of parts) await import(`../build/bench/${part}.bench.js`)
process.exit()
