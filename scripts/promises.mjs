// Finds promises that nobody waits for, also those of functions that are passed on, as to `forEach`, and those in the
// scripts of `.vue` files, whose types the linter does not know.
import { spawnSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { parse } from 'vue/compiler-sfc'
import { root } from './prepare.mjs'

process.chdir(root)
// Each process has its own copies, since another check may run at the same time.
const copies = `build/scripts-${process.pid}`
process.once('exit', () => rmSync(copies, { recursive: true, force: true }))

/** Copies the script of each `Form.vue` to a `Form.vue.ts`. An import of `./Form.vue` finds it through `rootDirs`. */
function copyScripts(folder) {
  for (const file of readdirSync(folder, { recursive: true }).filter((name) => name.endsWith('.vue'))) {
    const { script, scriptSetup } = parse(readFileSync(join(folder, file), 'utf8')).descriptor
    const copy = join(copies, folder, `${file}.ts`)
    mkdirSync(dirname(copy), { recursive: true })
    writeFileSync(copy, `${script?.content ?? ''}${scriptSetup?.content ?? ''}\nexport default {}\n`)
  }
}

for (const folder of ['client', 'imports']) copyScripts(folder)
writeFileSync(join(copies, 'tsconfig.json'), JSON.stringify({
  extends: '../../tsconfig.json',
  compilerOptions: { rootDirs: ['../..', '.'], paths: { '@/*': ['../../*', './*'] } },
  include: ['.'],
}))
writeFileSync(join(copies, 'rule.json'), JSON.stringify({
  plugins: ['typescript'],
  categories: { correctness: 'off' },
  rules: { 'typescript/no-floating-promises': 'error', 'typescript/no-misused-promises': 'error' },
}))

const folders = ['collections', 'both', 'server', 'client', 'imports', 'test', 'scripts', copies]
const options = ['--type-aware', '--no-ignore', '--config', join(copies, 'rule.json')]
const { status } = spawnSync('node_modules/.bin/oxlint', [...options, ...folders], { stdio: 'inherit' })
process.exit(status ?? 1)
