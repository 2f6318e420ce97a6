import { shallowRef, watch } from 'vue'
import { isLatestWaiting, waitingCalls } from '../connection/outbox'
import { reasonOf } from '../reason'

export type ToastKind = 'success' | 'info' | 'warning' | 'error'
export type ToastPosition = 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right'

interface Toast {
  id: number
  text: string
  kind: ToastKind
  position: ToastPosition
  timer?: ReturnType<typeof setTimeout>
}

/** The toasts on screen, the oldest first; `AppToasts` shows them. */
export const toasts = shallowRef<Toast[]>([])

let usualPosition: ToastPosition = 'bottom-right'
let count = 0

export function setToastPosition(position: ToastPosition): void {
  usualPosition = position
}

export function toast(
  text: string,
  { kind = 'info', position = usualPosition }: { kind?: ToastKind; position?: ToastPosition } = {},
): void {
  if (kind === 'success') dismissErrors()
  const same = toasts.value.find((each) => each.text === text && each.kind === kind && each.position === position)
  if (same) return dismissSoon(same)
  const shown = { id: ++count, text, kind, position }
  toasts.value = [...toasts.value, shown]
  dismissSoon(shown)
}

const safe = 'El cambio está a salvo en este dispositivo. Se enviará en cuanto sea posible.'

/** Shows a message of success, or `waiting` while the change still waits for a connection. */
export function toastSuccess(text: string, waiting = safe): void {
  if (!isLatestWaiting()) return toast(text, { kind: 'success' })
  toast(waiting)
  const stop = watch(waitingCalls, (count) => {
    if (count) return
    stop()
    // The toast may have appeared only now, so it stays for a moment, and longer if another change waits by then.
    setTimeout(() => {
      if (!waitingCalls.value) toasts.value.filter((shown) => shown.text === waiting).forEach(dismiss)
    }, 1500)
  })
}

/** Closes errors, which a later success has made obsolete. */
export function dismissErrors(): void {
  for (const shown of toasts.value) if (shown.kind === 'error') dismiss(shown)
}

/** Shows why something failed, and logs the error. */
export function toastError(error: unknown, position: ToastPosition = 'bottom-left'): void {
  console.error(error)
  toast(reasonOf(error), { kind: 'error', position })
}

export function dismiss(shown: Toast): void {
  hold(shown)
  toasts.value = toasts.value.filter((each) => each !== shown)
}

/**
 * Closes the toast after the time that it takes to read. If the page is hidden by then, as on a phone in a pocket, the
 * time begins again when it is shown.
 */
export function dismissSoon(shown: Toast): void {
  hold(shown)
  const end = () => {
    if (!document.hidden) return dismiss(shown)
    document.addEventListener('visibilitychange', () => dismissSoon(shown), { once: true })
  }
  shown.timer = setTimeout(end, 3000 + 60 * shown.text.length)
}

/** Stops the time of a toast, as while the pointer is on it. */
export function hold(shown: Toast): void {
  clearTimeout(shown.timer)
}
