// Installs and builds what Korvana needs to run. Uses only Node.js itself, since no package may be installed yet.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statfsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

const sources = [
  'both', 'client', 'collections', 'imports', 'localize', 'public', 'server',
  'index.html',
  'package-lock.json',
  'scripts/build.mjs',
  'scripts/bundle.mjs',
  'scripts/deviceFiles.ts',
  'scripts/pageFiles.ts',
  'tsconfig.json',
  'vite.config.ts',
]

/** Installs the packages that are missing. */
export async function install() {
  // Checks for the feature, not for the version: 20.19 can load all packages of the server, and 22.11 cannot.
  if (!process.features.require_module) {
    fail(`Korvana necesita Node.js 20.19, o 22.12 o posterior; esta es la versión ${process.versions.node}.`)
  }
  if (isInstalled()) return
  if (root.includes('#')) fail(`Korvana no se puede construir en una carpeta con # en su nombre: ${root}`)
  // On a full disk, npm reports success, and leaves files without their content.
  const { bavail, bsize } = statfsSync(root)
  if (bavail * bsize < 500e6) fail('El disco está lleno: para instalar Korvana hacen falta 500 MB libres.')
  console.log('Instalando los paquetes que faltan…')
  const quietly = ['--no-save', '--no-audit', '--no-fund', '--loglevel=error']
  const npm = ['npm', 'install', '--include=dev', '--prefer-offline', ...quietly]
  if (await run(npm, { shell: process.platform === 'win32' })) fail('No se han podido instalar los paquetes.')
}

/** Builds the page and the server if a source has changed since the last build. */
export async function build() {
  if (isBuilt()) return
  if (await run([process.execPath, 'scripts/build.mjs'])) fail('No se ha podido construir Korvana.')
}

function isInstalled() {
  const installed = readIfAny('node_modules/.package-lock.json')
  if (!installed) return false
  const there = JSON.parse(installed).packages
  const wanted = Object.entries(JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages)
  return wanted.every(([path, { version, optional, devOptional, ...machine }]) => {
    const isNeeded = machine.os ? isForHere(machine) : !optional && !devOptional
    return path === '' || !isNeeded || there[path]?.version === version
  })
}

const ownLibc = process.report.getReport().header.glibcVersionRuntime ? 'glibc' : 'musl'

/** True if a package with machine code is for this machine. `node_modules` may have been copied from another one. */
const isForHere = ({ os, cpu = [process.arch], libc = [ownLibc] }) =>
  os.includes(process.platform) && cpu.includes(process.arch) && libc.includes(ownLibc)

export const isBuilt = () => readIfAny('build/sources') === sourcesKey()

/** Returns a hash of all files that the build is made of. */
export function sourcesKey() {
  const hash = createHash('sha256')
  const add = (path) => {
    const stats = statSync(join(root, path), { throwIfNoEntry: false })
    if (stats?.isDirectory()) return readdirSync(join(root, path)).sort().forEach((name) => add(`${path}/${name}`))
    if (stats) hash.update(`${path}\0${stats.size}\0`).update(readFileSync(join(root, path)))
  }
  sources.forEach(add)
  return hash.digest('hex')
}

/** Runs a program, and returns its exit code. Signals that would end this process end the program first. */
export function run([command, ...args], options = {}) {
  const program = spawn(command, args, { cwd: root, stdio: 'inherit', ...options })
  const signals = ['SIGINT', 'SIGTERM']
  const stop = (signal) => {
    program.kill(signal)
    program.once('close', () => process.exit(1))
  }
  for (const signal of signals) process.once(signal, stop)
  const ended = (code, signal) => {
    if (signal === 'SIGKILL') console.error('El sistema ha terminado el programa: quizá falta memoria.')
    if (signal === 'SIGBUS') console.error('Hay un paquete dañado: borra la carpeta node_modules y vuelve a empezar.')
    return code ?? 1
  }
  return new Promise((resolve, reject) =>
    program.once('error', reject).once('close', (...how) => resolve(ended(...how))))
    .finally(() => signals.forEach((signal) => process.off(signal, stop)))
}

function readIfAny(path) {
  try {
    return readFileSync(join(root, path), 'utf8')
  } catch {
    return undefined
  }
}

export function fail(line) {
  console.error(line)
  process.exit(1)
}
