// Measures what Korvana costs on this machine and prints each figure as `name: value`.
import { build as bundle } from 'esbuild'
import { build, install, root } from './prepare.mjs'

process.chdir(root)
await install()
await build()
const parts = ['ground', 'page', 'studio']
await bundle({
  entryPoints: parts.map((part) => `test/bench/${part}.ts`),
  outdir: 'build/bench',
  bundle: true,
  packages: 'external',
  platform: 'node',
  format: 'esm',
})
for (const part of parts) await import(`../build/bench/${part}.js`)
process.exit()
