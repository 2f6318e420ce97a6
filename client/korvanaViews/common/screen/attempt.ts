import { alertMessage, alertTimed, type Outcome } from '@/client/platform/dialogs/alerts'
import { toastError } from '@/client/platform/dialogs/toasts'
import { reasonOf } from '@/client/platform/reason'

/** Shows in an alert why something failed, and logs the error. */
export function alertError(error: unknown): void {
  console.error(error)
  void alertMessage({ text: reasonOf(error), icon: 'error' })
}

/** Waits for a call, reports its outcome, and returns whether it has succeeded. */
export async function attempt(
  call: Promise<unknown>,
  success: Outcome,
  tellFailure: (error: unknown) => void = toastError,
): Promise<boolean> {
  try {
    await call
  } catch (error) {
    tellFailure(error)
    return false
  }
  void alertTimed(success)
  return true
}
