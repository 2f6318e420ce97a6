import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, rmSync } from 'node:fs'
import { access, chmod, mkdir, open, stat } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { report } from './report'
import { blame, SettingsError } from './settings'

/** Makes the folder private, even if it existed before: it contains health data and keys. */
export async function makePrivate(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true })
  // Fails if the folder belongs to another user, who then has to do this.
  await chmod(folder, 0o700).catch((error: unknown) => report('DATA_DIR', error))
}

/** Waits until a file is on the disk. Until then, a power cut would destroy it. Folders need the flag `r`. */
export async function syncFile(path: string, flag = 'r+'): Promise<void> {
  const file = await open(path, flag)
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}

/** Switches from root to the folder's owner. Files that root writes there could not be read by Korvana later. */
export async function workAsOwner(folder: string): Promise<void> {
  // The owner of `files` counts: a container may run as root on somebody else's folder, whose content is root's then.
  const { uid, gid } = await stat(join(folder, 'files')).catch(() => stat(folder)).catch(blame('DATA_DIR'))
  if (process.getuid?.() !== 0) return
  process.setgid!(gid)
  process.setuid!(uid)
  // Throws if only root may read the program. Otherwise its later imports would report that files are missing.
  await access(fileURLToPath(import.meta.url)).catch(blame('DATA_DIR'))
}

/**
 * Locks the data folder for this process, since a second one would damage the embedded database. The lock is a socket,
 * which ends with its process, however that ends. Returns the function that releases it.
 */
export async function lockFolder(folder: string): Promise<() => void> {
  mkdirSync(folder, { recursive: true })
  const inUse = new SettingsError(`Otro proceso de Korvana ya usa la carpeta de datos ${folder}. Termínalo antes.`)
  const address = signOf(folder)
  const left = numbersLeft(address)
  const last = Math.max(0, ...left)
  if (last && (await answers(address + last))) throw inUse

  // Killed processes leave their socket's file behind, so the next process takes the next number. If several start at
  // once, only one of them gets it.
  const sign = createServer((socket) => socket.end())
  const put = new Promise<void>((resolve, reject) => sign.once('error', reject).listen(address + (last + 1), resolve))
  await put.catch((error: NodeJS.ErrnoException) => {
    throw error.code === 'EADDRINUSE' ? inUse : error
  })
  for (const number of left) rmSync(address + number, { force: true })
  sign.unref()
  return () => sign.close()
}

/** Returns the address of the folder's sockets, without their number. */
function signOf(folder: string): string {
  const name = createHash('sha256').update(folder).digest('hex').slice(0, 24)
  if (process.platform === 'win32') return `\\\\.\\pipe\\korvana-${name}-`
  const longest = 100
  const inside = join(folder, 'in-use-')
  return inside.length <= longest ? inside : join(tmpdir(), `korvana-${name}-`)
}

function numbersLeft(address: string): number[] {
  // Windows keeps nothing of a process that has ended.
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
    // Any other error, as for a socket of another user, may hide a running process.
    socket.once('error', ({ code }: NodeJS.ErrnoException) => resolve(code !== 'ECONNREFUSED' && code !== 'ENOENT'))
    socket.unref()
    socket.once('close', () => socket.destroy())
  })
}
