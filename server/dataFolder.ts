import { createHash } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export class FolderInUse extends Error {}

/**
 * Takes the data folder for this process. The sign is a socket, which ends with its process however that ends; the
 * embedded database would be damaged by a second one.
 */
export async function takeFolder(folder: string): Promise<() => void> {
  mkdirSync(folder, { recursive: true })
  const address = signOf(folder)
  if (await answers(address)) throw new FolderInUse(`Otro proceso de Korvana ya usa la carpeta de datos ${folder}`)
  if (process.platform !== 'win32') rmSync(address, { force: true })
  const sign = createServer((socket) => socket.end())
  await new Promise<void>((resolve, reject) => sign.once('error', reject).listen(address, resolve))
  sign.unref()
  return () => sign.close()
}

function signOf(folder: string): string {
  const name = createHash('sha256').update(folder).digest('hex').slice(0, 24)
  if (process.platform === 'win32') return `\\\\.\\pipe\\korvana-${name}`
  const longest = 100
  const inside = join(folder, 'in-use')
  return inside.length <= longest ? inside : join(tmpdir(), `korvana-${name}`)
}

function answers(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.once('connect', () => resolve(true)).once('error', () => resolve(false))
    socket.unref()
    socket.once('close', () => socket.destroy())
  })
}
