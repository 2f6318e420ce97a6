import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, rmSync } from 'node:fs'
import { chmod, mkdir, stat } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { report } from './report'
import { blame, SettingsError } from './settings'

/** Health data and keys are nobody else's business on this machine, also where the folder was made before. */
export async function closeToOthers(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true })
  // A folder that belongs to another user is theirs to close.
  await chmod(folder, 0o700).catch((error: unknown) => report('DATA_DIR', error))
}

/** What root writes there Korvana could not read. */
export async function workAsOwner(folder: string): Promise<void> {
  // A container often runs as root on a folder of somebody else: there all that lies in it is root's.
  const { uid, gid } = await stat(join(folder, 'files')).catch(() => stat(folder)).catch(blame('DATA_DIR'))
  if (process.getuid?.() !== 0) return
  process.setgid!(gid)
  process.setuid!(uid)
}

/**
 * Takes the data folder for this process. The sign is a socket, which ends with its process however that ends; the
 * embedded database would be damaged by a second one.
 */
export async function takeFolder(folder: string): Promise<() => void> {
  mkdirSync(folder, { recursive: true })
  const inUse = new SettingsError(`Otro proceso de Korvana ya usa la carpeta de datos ${folder}. Termínalo antes.`)
  const address = signOf(folder)
  const left = numbersLeft(address)
  const last = Math.max(0, ...left)
  if (last && (await answers(address + last))) throw inUse

  // Killed processes leave their signs behind. Of all who start after them, only one gets the next number.
  const sign = createServer((socket) => socket.end())
  const put = new Promise<void>((resolve, reject) => sign.once('error', reject).listen(address + (last + 1), resolve))
  await put.catch((error: NodeJS.ErrnoException) => {
    throw error.code === 'EADDRINUSE' ? inUse : error
  })
  for (const number of left) rmSync(address + number, { force: true })
  sign.unref()
  return () => sign.close()
}

/** The address of the folder's signs, but for their number. */
function signOf(folder: string): string {
  const name = createHash('sha256').update(folder).digest('hex').slice(0, 24)
  if (process.platform === 'win32') return `\\\\.\\pipe\\korvana-${name}-`
  const longest = 100
  const inside = join(folder, 'in-use-')
  return inside.length <= longest ? inside : join(tmpdir(), `korvana-${name}-`)
}

function numbersLeft(address: string): number[] {
  // Windows keeps no sign of a process that has ended.
  if (process.platform === 'win32') return []
  const name = basename(address)
  return readdirSync(dirname(address))
    .filter((file) => file.startsWith(name))
    .map((file) => Number(file.slice(name.length)))
}

function answers(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.once('connect', () => resolve(true))
    // Any other failure, such as a sign that belongs to another user, may hide a living process.
    socket.once('error', ({ code }: NodeJS.ErrnoException) => resolve(code !== 'ECONNREFUSED' && code !== 'ENOENT'))
    socket.unref()
    socket.once('close', () => socket.destroy())
  })
}
