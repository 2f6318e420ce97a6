import { statfsSync } from 'node:fs'
import { Refusal } from '@/both/platform/caller'

/** On a full disk all that is stored is well, but nothing is added until somebody makes room. */

/** The system, PostgreSQL and the embedded database each have a word of their own for it. */
export const isDiskFull = ({ code, errno }: NodeJS.ErrnoException) =>
  code === 'ENOSPC' || code === '53100' || errno === 51

/** In bytes: the embedded database writes its log in pieces of 16 MB. */
const leastRoom = 32 * 1024 * 1024

export function hasDiskSpace(folder: string): boolean {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize >= leastRoom
}

/** What found no room can be done once there is some. */
export class NoRoom extends Refusal {}

/** A change that found no room is told to whoever made it, and to the operator. Any other failure stays as it is. */
export function toldIfFull(error: unknown): unknown {
  if (!(error instanceof Error) || !isDiskFull(error)) return error
  console.error('El disco está lleno, y un cambio no se ha guardado. Libera espacio: no hace falta reiniciar.')
  return new NoRoom('No se ha guardado nada, porque el servidor no tiene espacio libre. Inténtalo más tarde.')
}
