import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Finds the programs that the tests need. On Debian, as root, it also installs them. */

interface Program {
  name: string
  debianPackages: string[]
  look: () => string | undefined
  /** Finds a substitute, if the program cannot be installed. */
  lookForOther?: () => string | undefined
  /** True if tests that need the program are skipped without it. */
  isOptional?: true
}

/** The headless shell draws no windows and toolbars: a page costs a third of what it costs in the whole browser. */
const chromium: Program = {
  name: 'Chromium',
  debianPackages: ['chromium-headless-shell'],
  look: () => process.env.CHROMIUM || inPath('chromium-headless-shell'),
  lookForOther: () => ['chromium', 'chromium-browser', 'google-chrome'].map(inPath).find(Boolean),
}
const firefox: Program = {
  name: 'Firefox',
  debianPackages: ['firefox-esr'],
  look: () => process.env.FIREFOX || ['firefox-esr', 'firefox'].map(inPath).find(Boolean),
}
const ofPostgres = (program: string): Program => ({
  name: 'PostgreSQL',
  debianPackages: ['postgresql'],
  look: () => inPath(program) ?? newestOfDebian(program),
})
/** WebKitGTK, which needs a driver and a screen to draw on. */
const webKit: Program = {
  name: 'WebKitGTK',
  debianPackages: ['webkit2gtk-driver', 'xvfb'],
  look: () => inPath('Xvfb') && inPath('WebKitWebDriver'),
}

/** The proxy in front of Korvana on the internet, and the program that creates its certificate. */
const nginx: Program = {
  name: 'nginx',
  debianPackages: ['nginx', 'openssl'],
  look: () => inPath('openssl') && inPath('nginx'),
  isOptional: true,
}

export const findChromium = () => found(chromium)
export const findFirefox = () => found(firefox)
export const findWebKit = () => found(webKit)
export const findNginx = (): string | undefined => found(nginx)
export const findPostgres = () => ({ initdb: found(ofPostgres('initdb')), postgres: found(ofPostgres('postgres')) })

/** Finds everything that a whole run needs, so that missing programs are reported at once and before anything else. */
export const findAll = () =>
  install([chromium, firefox, nginx, ...(process.env.WITHOUT_POSTGRES ? [] : [ofPostgres('postgres')])])

function found(program: Program): string {
  install([program])
  return (program.look() ?? program.lookForOther?.())!
}

function install(programs: Program[]): void {
  const isMissing = ({ look }: Program) => !look()
  const cannotDoWithout = (program: Program) =>
    isMissing(program) && !program.isOptional && !program.lookForOther?.()
  const isOurs = process.getuid?.() === 0 && existsSync('/etc/debian_version')
  const missing = programs.filter(isOurs ? isMissing : cannotDoWithout)
  if (!missing.length) return
  const names = missing.map(({ name }) => name).join(', ')
  const packages = missing.flatMap(({ debianPackages }) => debianPackages)
  if (!isOurs) throw new Error(`The tests need ${names}. On Debian: sudo apt-get install ${packages.join(' ')}`)
  console.log(`Installing ${names}…`)
  try {
    apt('update')
    apt('install', '--yes', '--no-install-recommends', ...packages)
  } catch (error) {
    if (missing.some(cannotDoWithout)) throw error
  }
  const lacking = missing.filter(cannotDoWithout).map(({ name }) => name)
  if (lacking.length) throw new Error(`Not found, although Debian's packages are installed: ${lacking.join(', ')}`)
}

function apt(...args: string[]): void {
  execFileSync('apt-get', ['--quiet', '--option', 'DPkg::Lock::Timeout=300', ...args], {
    stdio: ['ignore', 'ignore', 'pipe'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
}

const inPath = (program: string) =>
  (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, program)).find(existsSync)

/** Finds the program of the newest PostgreSQL. Debian installs each version in a folder of its own, outside PATH. */
function newestOfDebian(program: string): string | undefined {
  const folder = '/usr/lib/postgresql'
  if (!existsSync(folder)) return undefined
  const versions = readdirSync(folder).sort((one, other) => Number(other) - Number(one))
  return versions.map((version) => join(folder, version, 'bin', program)).find(existsSync)
}
