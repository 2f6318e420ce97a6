import { shallowReactive, shallowRef, watch } from 'vue'
import { online } from '../connection/online'
import { isLatestWaiting } from '../connection/outbox'
import { isRecordGone } from '../drafts/kept'
import { kindOf } from '../reason'
import { addLayer } from './layers'
import { dismissErrors, toastError, toastSuccess } from './toasts'

export interface Message {
  title?: string
  text?: string
  /** An address at the end of the text, cut off after two lines. */
  link?: string
  icon?: 'success' | 'info' | 'warning' | 'error'
  /** True if the person has achieved something, and not merely changed it. It is celebrated with confetti. */
  isFeat?: boolean
}

interface Question extends Message {
  confirmText?: string
  cancelText?: string
  /** True for a step that cannot be undone. Enter does not confirm it, since the other button has the focus. */
  danger?: boolean
}

interface Choice extends Question {
  confirmText: string
  /** The text of the second answer, which does something too. */
  denyText: string
}

type Answer = 'confirm' | 'deny'

/** The content of an alert, which has a button for each answer with a text. */
interface Content extends Question {
  denyText?: string
  /** Milliseconds after which the alert closes by itself. */
  closeAfter?: number
  /** Runs when the person has pressed an answer. Returns `true` to close the question. */
  act?(answer: Answer): Promise<boolean>
}

interface Alert extends Content {
  id: number
  acting?: Answer
  /** Closes the alert with the answer of a button, or with none. Does nothing while `act` is running. */
  press(answer?: Answer): Promise<void>
  /** Closes the alert without an answer, even while `act` is running. */
  end(): void
}

/** The alert that `AppAlert` shows. */
export const shownAlert = shallowRef<Alert>()

let count = 0

/** Shows a message, and waits until the person closes it. */
export async function alertMessage(message: string | Message): Promise<void> {
  await show({ confirmText: 'OK', ...(typeof message === 'string' ? { text: message } : message) })
}

/** A message about a success or a failure. */
export interface Outcome extends Message {
  closeAfter?: number
  /**
   * The text while the change still waits for a connection. The usual one says that the change is safe, which is wrong
   * where others may be quicker.
   */
  waiting?: string
}

/** Shows a message that closes by itself. */
export async function alertTimed({ closeAfter = 1500, waiting, ...message }: Outcome): Promise<void> {
  if (!message.icon) {
    if (isLatestWaiting()) return toastSuccess('', waiting)
    dismissErrors()
  }
  await show({ icon: 'success', ...message, closeAfter })
}

/** Asks for a confirmation: `if (!await confirm({ text: '…' })) return`. */
export async function confirm(question: Question): Promise<boolean> {
  return await ask(question) === 'confirm'
}

/**
 * Asks a question with two answers that both do something: "¿Solo este evento, o todos?". Returns `undefined` if the
 * person closes it by Escape, Back, the cross or a press outside. A `cancelText` adds a button for that.
 */
export const choose = (choice: Choice): Promise<Answer | undefined> => ask({ cancelText: undefined, ...choice })

/**
 * Asks, and runs `action` while the question stays open and its button shows a spinner. Returns whether `action` has
 * succeeded. After a failure the reason is shown, and the question stays for a retry, unless the record was deleted.
 */
export async function confirmWhile(
  question: Question | Choice, action: (answer: Answer) => Promise<unknown>,
): Promise<boolean> {
  let done = Promise.resolve(false)

  async function act(pressed: Answer): Promise<boolean> {
    try {
      await action(pressed)
      return true
    } catch (error) {
      toastError(error)
      if (isRecordGone(kindOf(error))) asked?.end()
      return false
    }
  }

  const answer = ask({ ...question, act: (pressed) => (done = act(pressed)) })
  const asked = shownAlert.value
  // The question may close before `action` has ended. What counts is the end of `action`.
  await answer
  return done
}

const ask = (question: Content) =>
  show({ title: '¿Estás seguro?', icon: 'warning', confirmText: 'Aceptar', cancelText: 'No, cancelar', ...question })

/**
 * Shows an alert in place of the present one. Leaving the screen closes a question without an answer, but not a
 * message. An alert that closes by itself does not react to Back.
 */
function show(content: Content): Promise<Answer | undefined> {
  const { closeAfter, cancelText, denyText, act } = content
  shownAlert.value?.end()

  return new Promise((resolve) => {
    function close(answer?: Answer): void {
      clearTimeout(timer)
      removeLayer?.()
      if (shownAlert.value === alert) shownAlert.value = undefined
      resolve(answer)
    }

    async function press(answer?: Answer): Promise<void> {
      if (alert.acting) return
      if (answer && act) {
        alert.acting = answer
        const doing = act(answer)
        // Closes if the connection is lost: the answer may take long, and the caller still gets the result.
        const stop = watch(online, () => close())
        const isDone = await doing
        stop()
        alert.acting = undefined
        if (!isDone) return
      }
      close(answer)
    }

    const end = () => close()
    const alert: Alert = shallowReactive({ ...content, id: ++count, press, end })
    const timer = closeAfter ? setTimeout(end, closeAfter) : undefined
    const isQuestion = cancelText ?? denyText
    const removeLayer = closeAfter ? undefined : addLayer({ dismiss: () => press(), end: isQuestion ? end : undefined })
    shownAlert.value = alert
  })
}
