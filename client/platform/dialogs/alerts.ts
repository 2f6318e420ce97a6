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
  /** Ends the text, cut after two lines. */
  link?: string
  icon?: 'success' | 'info' | 'warning' | 'error'
  /** Somebody has achieved something, not merely changed it: that calls for sparks. */
  isFeat?: boolean
}

interface Question extends Message {
  confirmText?: string
  cancelText?: string
  /** Marks a step that cannot be taken back. It is never one Enter away. */
  danger?: boolean
}

interface Choice extends Question {
  confirmText: string
  /** The other answer, which does something too. */
  denyText: string
}

type Answer = 'confirm' | 'deny'

/** It has a button for each answer that it gives a text. */
interface Content extends Question {
  denyText?: string
  /** The milliseconds after which it goes by itself. */
  closeAfter?: number
  /** What an answering button does before it closes the question, if that has worked. */
  act?(answer: Answer): Promise<boolean>
}

interface Alert extends Content {
  id: number
  acting?: Answer
  /** Takes it away with the answer of a button, or with none. Nothing does while it acts. */
  press(answer?: Answer): Promise<void>
  /** Takes it away in any case. */
  end(): void
}

/** The alert on screen; `AppAlert` shows it. */
export const shownAlert = shallowRef<Alert>()

let count = 0

/** Says something and waits for the person to press the button. */
export async function alertMessage(message: string | Message): Promise<void> {
  await show({ confirmText: 'OK', ...(typeof message === 'string' ? { text: message } : message) })
}

/** What went well, or not. */
export interface Outcome extends Message {
  closeAfter?: number
  /** Instead, while it only waits for a connection: where others may be quicker, nothing is safe yet. */
  waiting?: string
}

/** Says it, and goes by itself. */
export async function alertTimed({ closeAfter = 1500, waiting, ...message }: Outcome): Promise<void> {
  if (!message.icon) {
    if (isLatestWaiting()) return toastSuccess('', waiting)
    dismissErrors()
  }
  await show({ icon: 'success', ...message, closeAfter })
}

/** `if (!await confirm({ text: '…' })) return` */
export async function confirm(question: Question): Promise<boolean> {
  return await ask(question) === 'confirm'
}

/**
 * A question with two answers that both act: "¿Solo este evento, o todos?". Only a pressed button gives one; Escape,
 * Back, the cross and a press beside it give nothing. A `cancelText` adds a button for that.
 */
export const choose = (choice: Choice): Promise<Answer | undefined> => ask({ cancelText: undefined, ...choice })

/**
 * Asks, and does what was asked for while the question stays with its button busy. Tells whether it was done: after
 * a failure the reason is shown and the question is there to try again or to cancel, unless it is about something that
 * is gone by now.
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
  // The question may be gone before the action has ended, which then still decides.
  await answer
  return done
}

const ask = (question: Content) =>
  show({ title: '¿Estás seguro?', icon: 'warning', confirmText: 'Aceptar', cancelText: 'No, cancelar', ...question })

/**
 * One alert at a time: a new one takes the place of the one on screen. A question ends with its screen, unanswered;
 * what only tells something stays, and what goes by itself is not in the way of Back.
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
        // Without a connection nobody knows how long that takes: the page is free, and hears of the answer later.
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
