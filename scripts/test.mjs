// Checks everything: types, lint, format, and all tests. With arguments, runs only the tests that they name.
import { startChecks, tell } from './checks.mjs'
import { fail, install, root } from './prepare.mjs'

process.chdir(root)
await install()
const chosen = process.argv.slice(2)
if (!chosen.length) await findPrograms()
const checks = chosen.length ? [] : startChecks()
const tests = await runTests(chosen)
const results = await Promise.all(checks)

results.forEach(tell)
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

async function runTests(args) {
  const { parseCLI, startVitest } = await import('vitest/node')
  const { filter, options } = parseCLI(['vitest', 'run', ...args])
  const guards = guardsOf(filter)
  // Otherwise the browser project's own number of workers would take precedence over the given one.
  if (Number(options.maxWorkers)) process.env.VITEST_MAX_WORKERS = options.maxWorkers
  const vitest = await startVitest('test', [...filter, ...guards], options)
  const modules = vitest.state.getTestModules()
  const states = modules.flatMap((module) => [...module.children.allTests()]).map((test) => test.result().state)
  const count = (state) => states.filter((other) => other === state).length
  // A file that does not load has no failed tests, nor has an error between two tests. They are counted separately.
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

/** Adds the access test to the tests of an area. It tries all methods and publications, here only those of the area. */
function guardsOf(filter) {
  const access = 'test/server/platform/access.test.ts'
  const areas = filter.flatMap((path) => /^test\/server\/(?!storm)(\w+)\/?$/.exec(path)?.[1] ?? [])
  if (!areas.length || filter.some((path) => access.includes(path))) return []
  process.env.TEST_AREAS = areas.join(' ')
  return [access]
}
