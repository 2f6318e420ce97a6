// Checks everything: types, lint, format, and all tests. With arguments, runs only the tests that they name.
import { spawn } from 'node:child_process'
import { fail, install, root } from './prepare.mjs'

process.chdir(root)
await install()
const chosen = process.argv.slice(2)
if (!chosen.length) await findPrograms()
const checks = chosen.length ? [] : [
  check('Types', 'node_modules/.bin/vue-tsc', '--noEmit'),
  check('Lint', 'node_modules/.bin/oxlint', '--deny-warnings'),
  check('Promises', process.execPath, 'scripts/promises.mjs'),
  check('Format', 'node_modules/.bin/eslint'),
]
const tests = await runTests(chosen)
const results = await Promise.all(checks)

for (const { name, output, passed } of results) console.log(passed ? `${name}: good` : `${output}\n${name}: failed`)
if (tests.databases.length) console.log(`Databases tested: ${tests.databases.join(', ')}`)
if (tests.skipped) console.log(`${tests.skipped} skipped`)
const failed = tests.failed + results.filter(({ passed }) => !passed).length
console.log(`${tests.passed + results.length - (failed - tests.failed)} passed, ${failed} failed`)
process.exit(failed || !tests.passed ? 1 : 0)

async function findPrograms() {
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport('./test/programs.ts')
  try {
    module.findAll()
  } catch ({ message }) {
    fail(message)
  }
}

function check(name, program, ...args) {
  const child = spawn(program, args, { shell: process.platform === 'win32' })
  let output = ''
  child.stdout.on('data', (data) => (output += data))
  child.stderr.on('data', (data) => (output += data))
  return new Promise((resolve, reject) => {
    child.once('error', reject).once('close', (code) => resolve({ name, output, passed: code === 0 }))
  })
}

async function runTests(args) {
  const { parseCLI, startVitest } = await import('vitest/node')
  const { filter, options } = parseCLI(['vitest', 'run', ...args])
  const vitest = await startVitest('test', filter, options)
  const modules = vitest.state.getTestModules()
  const states = modules.flatMap((module) => [...module.children.allTests()]).map((test) => test.result().state)
  const count = (state) => states.filter((other) => other === state).length
  // A file that does not load has no tests that could fail; nor has what goes wrong between them.
  const hasFailedTests = (module) => [...module.children.allTests('failed')].length > 0
  const broken = modules.filter((module) => module.state() === 'failed' && !hasFailedTests(module))
  const errors = broken.length + vitest.state.getUnhandledErrors().length
  const names = { server: 'embedded', postgres: 'PostgreSQL' }
  const projects = new Set(modules.map((module) => module.project.name))
  await vitest.close()
  return {
    passed: count('passed'),
    failed: Math.max(count('failed') + errors, process.exitCode ? 1 : 0),
    skipped: count('skipped') + count('pending'),
    databases: Object.keys(names).filter((name) => projects.has(name)).map((name) => names[name]),
  }
}
