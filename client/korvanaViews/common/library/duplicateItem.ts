import { alertTimed } from '@/client/platform/dialogs/alerts'
import { toastError } from '@/client/platform/dialogs/toasts'

interface Duplication {
  done: { title: string; text: string }
  /** The text that is logged for a failure. */
  failed?: string
  edit(copyId: string): Promise<unknown>
}

/** Waits for the copy of a library's item, reports it, and opens the copy in its editor. */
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
