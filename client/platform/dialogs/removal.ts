import { alertTimed, confirmWhile } from './alerts'

interface RemovalTexts {
  /** The text of the question, which says what will be lost. */
  warning: string
  /** The text of the message afterwards, under `title`. */
  done: string
  title?: string
}

/** Asks, removes, and shows a message. Returns whether it was removed, without waiting until the message has closed. */
export async function confirmRemoval(remove: () => Promise<unknown>, texts: RemovalTexts): Promise<boolean> {
  const { warning, done, title = '¡Eliminado!' } = texts
  const isRemoved = await confirmWhile({ text: warning, confirmText: 'Si, eliminar', danger: true }, remove)
  if (isRemoved) void alertTimed({ title, text: done })
  return isRemoved
}
