import { createHash } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SettingsError } from './settings'

/**
 * Takes the data folder for this process. The sign is a socket, which ends with its process however that ends; the
 * embedded database would be damaged by a second one.
 */
export async function takeFolder(folder: string): Promise<() => void> {
  mkdirSync(folder, { recursive: true })
  const address = signOf(folder)
  const sign = createServer((socket) => socket.end())
  const put = () => new Promise<void>((resolve, reject) => sign.once('error', reject).listen(address, resolve))
  await put().catch(async () => {
    if (await answers(address)) throw new SettingsError(`Otro proceso de Korvana ya usa la carpeta de datos ${folder}`)
    // A process that was killed has left its sign behind.
    rmSync(address, { force: true })
    await put()
  })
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
