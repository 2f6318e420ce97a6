import type { default as SweetAlert, SweetAlertIcon, SweetAlertOptions, SweetAlertResult } from 'sweetalert2'
import { waitingCalls } from '../line/outbox'
import { addLayer } from './layers'
import { dismissErrors, toastError, toastSuccess } from './toasts'

interface Message {
  title?: string
  text?: string
  icon?: SweetAlertIcon
}

interface Question extends Message {
  confirmText?: string
  cancelText?: string
  /** Marks a step that cannot be taken back. */
  danger?: boolean
}

interface Choice extends Question {
  confirmText: string
  /** The other answer, which does something too. */
  denyText: string
}

/** Their code is fetched when the first is shown. What must be able to speak without a line asks earlier. */
export const loadAlerts = async () => (await import('sweetalert2')).default

/** Says something and waits for the person to press the button. */
export async function alertMessage(message: string | Message): Promise<void> {
  await show(typeof message === 'string' ? { text: message } : message)
}

/** Says something that went well, or not, and goes by itself. */
export async function alertTimed({ closeAfter = 1500, ...message }: Message & { closeAfter?: number }): Promise<void> {
  if (!message.icon) {
    if (waitingCalls.value) return toastSuccess('')
    dismissErrors()
  }
  await show({ icon: 'success', ...message }, { showConfirmButton: false, timer: closeAfter })
}

/** `if (!await confirm({ text: '…' })) return` */
export async function confirm(question: Question): Promise<boolean> {
  const { isConfirmed = false } = await ask(question)
  return isConfirmed
}

/**
 * A question with two answers that both act: "¿Solo este evento, o todos?". Only a pressed button gives one; Escape,
 * Back, the cross and a press beside it give nothing. A `cancelText` adds a button for that.
 */
export async function choose({ denyText, ...question }: Choice): Promise<'confirm' | 'deny' | undefined> {
  const { isConfirmed, isDenied } = await ask(question, {
    denyButtonText: asMarkup(denyText),
    showDenyButton: true,
    showCancelButton: question.cancelText !== undefined,
    showCloseButton: question.cancelText === undefined,
    closeButtonAriaLabel: 'Cerrar',
  })
  if (isConfirmed) return 'confirm'
  return isDenied ? 'deny' : undefined
}

/**
 * Asks, and does what was asked for while the question stays with its button busy. Tells whether it was done: after
 * a failure the reason is shown and the question is there to try again or to cancel.
 */
export async function confirmWhile(question: Question, action: () => Promise<unknown>): Promise<boolean> {
  let done = Promise.resolve(false)

  async function act(): Promise<boolean> {
    try {
      await action()
      return true
    } catch (error) {
      toastError(error)
      return false
    }
  }

  // The question may be gone before the action has ended, which then still decides.
  const { isConfirmed } = await ask(question, { preConfirm: () => (done = act()), showLoaderOnConfirm: true })
  return isConfirmed || done
}

function ask(question: Question, options?: SweetAlertOptions) {
  const { confirmText = 'Aceptar', cancelText = 'No, cancelar', danger, ...message } = question
  return show({ title: '¿Estás seguro?', icon: 'warning', ...message }, {
    confirmButtonText: asMarkup(confirmText),
    cancelButtonText: asMarkup(cancelText),
    showCancelButton: true,
    reverseButtons: true,
    customClass: {
      confirmButton: danger ? 'btn btn-danger' : 'btn btn-primary',
      denyButton: 'btn btn-outline-primary',
      cancelButton: 'btn btn-secondary',
    },
    ...options,
  })
}

/**
 * One alert at a time: a new one takes the place of the one on screen. A question ends with its screen, unanswered;
 * what only tells something stays, and what goes by itself is not in the way of Back.
 */
async function show(message: Message, options: SweetAlertOptions = {}): Promise<Partial<SweetAlertResult>> {
  let isWanted = true
  let Swal: typeof SweetAlert | undefined

  function close(): void {
    isWanted = false
    Swal?.close()
  }

  const isQuestion = options.showCancelButton || options.showDenyButton
  const layer = { dismiss: () => Swal?.isLoading() || close(), end: isQuestion ? close : undefined }
  const removeLayer = options.timer ? undefined : addLayer(layer)
  try {
    Swal = await loadAlerts()
    return isWanted ? await draw(Swal, message, options) : {}
  } finally {
    removeLayer?.()
  }
}

function draw(Swal: typeof SweetAlert, { title, text, icon }: Message, options: SweetAlertOptions) {
  return Swal.fire({
    titleText: title,
    html: text && asMarkup(text),
    icon,
    confirmButtonText: 'OK',
    customClass: { confirmButton: 'btn btn-primary' },
    buttonsStyling: false,
    heightAuto: false,
    // `keepFocus` does that, also when the button that asked is gone.
    returnFocus: false,
    allowOutsideClick: () => !Swal.isLoading(),
    allowEscapeKey: () => !Swal.isLoading(),
    didRender(popup) {
      // Without a title its text is its name.
      if (!title) popup.setAttribute('aria-labelledby', 'swal2-html-container')
    },
    ...options,
  })
}

/** Texts stay what they are, with their line breaks: a name that looks like markup does not become some. */
function asMarkup(text: string): string {
  return new Option(text).innerHTML.replaceAll('\n', '<br>')
}
