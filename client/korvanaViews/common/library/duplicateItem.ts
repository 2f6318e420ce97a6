import { alertTimed } from '@/client/platform/dialogs/alerts'
import { toastError } from '@/client/platform/dialogs/toasts'

interface Duplication {
  done: { title: string; text: string }
  /** What the log says of a failure. */
  failed?: string
  edit(copyId: string): Promise<unknown>
}

/** Waits for the copy of a library item, says so, and opens it in its editor. */
export async function duplicateItem(
  copying: Promise<string | undefined>,
  { done, failed, edit }: Duplication,
): Promise<void> {
  try {
    const copyId = await copying
    void alertTimed(done)
    if (copyId) await edit(copyId)
  } catch (error) {
    if (failed) console.warn(failed)
    toastError(error, 'bottom-right')
  }
}
