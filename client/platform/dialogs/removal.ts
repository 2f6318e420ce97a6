import { alertTimed, confirmWhile } from './alerts'

interface RemovalTexts {
  /** What the question says will be lost. */
  warning: string
  /** What is said afterwards, under the title. */
  done: string
  title?: string
}

/** Asks, removes and says so. Tells whether it was removed, without waiting for the notice to go. */
export async function confirmRemoval(remove: () => Promise<unknown>, texts: RemovalTexts): Promise<boolean> {
  const { warning, done, title = '¡Eliminado!' } = texts
  const isRemoved = await confirmWhile({ text: warning, confirmText: 'Si, eliminar', danger: true }, remove)
  if (isRemoved) void alertTimed({ title, text: done })
  return isRemoved
}
