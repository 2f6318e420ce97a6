import { spawn } from 'node:child_process'

/** Starts all checks that run no tests, and returns a promise of each result. */
export const startChecks = () => [
  check('Types', 'node_modules/.bin/vue-tsc', '--noEmit'),
  check('Lint', 'node_modules/.bin/oxlint', '--deny-warnings'),
  check('Promises', process.execPath, 'scripts/promises.mjs'),
  check('Format', 'node_modules/.bin/eslint', '--cache', '--cache-location', 'build/format'),
]

export const tell = ({ name, output, passed }) =>
  console.log(passed ? `${name}: good` : `${output}\n${name}: failed`)

function check(name, program, ...args) {
  const child = spawn(program, args, { shell: process.platform === 'win32' })
  let output = ''
  child.stdout.on('data', (data) => (output += data))
  child.stderr.on('data', (data) => (output += data))
  return new Promise((resolve, reject) => {
    child.once('error', reject).once('close', (code) => resolve({ name, output, passed: code === 0 }))
  })
}
