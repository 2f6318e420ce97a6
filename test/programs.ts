import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Finds the programs that the tests need, and installs them where that is ours to do: on Debian, as root. */

/** The first has no windows and toolbars to make for every page, and takes a quarter less time. */
const chromiums = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome']

export const findChromium = () =>
  process.env.CHROMIUM || found('Chromium', ['chromium-headless-shell'], () => chromiums.map(inPath).find(Boolean))

export const findFirefox = () =>
  process.env.FIREFOX || found('Firefox', ['firefox-esr'], () => ['firefox-esr', 'firefox'].map(inPath).find(Boolean))

/** What drives it, and the screen that it draws on. */
export const findWebKit = () =>
  found('WebKitGTK', ['webkit2gtk-driver', 'xvfb'], () => inPath('Xvfb') && inPath('WebKitWebDriver'))

export const findPostgres = () => ({
  initdb: found('PostgreSQL', ['postgresql'], () => inPath('initdb') ?? newestOfDebian('initdb')),
  postgres: found('PostgreSQL', ['postgresql'], () => inPath('postgres') ?? newestOfDebian('postgres')),
})

function found(name: string, debianPackages: string[], look: () => string | undefined): string {
  const path = look()
  if (path) return path
  if (process.getuid?.() !== 0 || !existsSync('/etc/debian_version')) {
    throw new Error(`${name} is missing: install it. (As root on Debian, the tests install it themselves.)`)
  }
  console.log(`Installing ${name}…`)
  apt('update')
  apt('install', '--yes', '--no-install-recommends', ...debianPackages)
  const installed = look()
  if (!installed) throw new Error(`${name} is missing, although Debian's ${debianPackages.join(' and ')} is installed.`)
  return installed
}

function apt(...args: string[]): void {
  execFileSync('apt-get', ['--quiet', '--option', 'DPkg::Lock::Timeout=300', ...args], {
    stdio: ['ignore', 'ignore', 'pipe'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
}

const inPath = (program: string) =>
  (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, program)).find(existsSync)

/** Debian keeps the programs of each PostgreSQL apart, outside PATH. */
function newestOfDebian(program: string): string | undefined {
  const folder = '/usr/lib/postgresql'
  if (!existsSync(folder)) return undefined
  const versions = readdirSync(folder).sort((one, other) => Number(other) - Number(one))
  return versions.map((version) => join(folder, version, 'bin', program)).find(existsSync)
}
