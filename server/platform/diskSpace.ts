import { statfsSync } from 'node:fs'
import { Refusal } from '@/both/platform/caller'

/** When the disk is full, stored data are safe, but nothing can be added until somebody frees space. */

/** True for the errors of the system, of PostgreSQL and of the embedded database, which all have their own. */
export const isDiskFull = ({ code, errno }: NodeJS.ErrnoException) =>
  code === 'ENOSPC' || code === '53100' || errno === 51

/** Bytes. The embedded database writes its log in files of 16 MB. */
const leastRoom = 32 * 1024 * 1024

export function hasDiskSpace(folder: string): boolean {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize >= leastRoom
}

/** The refusal of a change because the disk is full. It may be repeated once there is space. */
export class NoRoom extends Refusal {}

/** Turns the error of a full disk into a refusal, and tells the operator. Other errors are returned as they are. */
export function toldIfFull(error: unknown): unknown {
  if (!(error instanceof Error) || !isDiskFull(error)) return error
  console.error('El disco está lleno, y un cambio no se ha guardado. Libera espacio: no hace falta reiniciar.')
  return new NoRoom('No se ha guardado nada, porque el servidor no tiene espacio libre. Inténtalo más tarde.')
}
