import { alertTimed, confirmWhile } from './alerts'

interface RemovalTexts {
  /** The text of the question, which says what will be lost. */
  warning: string
  /** The text of the message afterwards, under `title`. */
  done: string
  title?: string
}

/** Deletes something after a confirmation. Returns true if it was deleted, without waiting for the message to close. */
export async function confirmRemoval(remove: () => Promise<unknown>, texts: RemovalTexts): Promise<boolean> {
  const { warning, done, title = '¡Eliminado!' } = texts
  const isRemoved = await confirmWhile({ text: warning, confirmText: 'Si, eliminar', danger: true }, remove)
  if (isRemoved) void alertTimed({ title, text: done })
  return isRemoved
}
