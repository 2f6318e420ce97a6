import type { SweetAlertIcon, SweetAlertOptions } from 'sweetalert2'
import { toastError } from './toasts'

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

/** Says something and waits for the person to press the button. */
export async function alertMessage(message: string | Message): Promise<void> {
  await show(typeof message === 'string' ? { text: message } : message)
}

/** Says something that went well, or not, and goes by itself. */
export async function alertTimed({ closeAfter = 1500, ...message }: Message & { closeAfter?: number }): Promise<void> {
  await show({ icon: 'success', ...message }, { showConfirmButton: false, timer: closeAfter })
}

/** `if (!await confirm({ text: '…' })) return` */
export async function confirm(question: Question): Promise<boolean> {
  const { isConfirmed } = await ask(question)
  return isConfirmed
}

/**
 * Asks, and does what was asked for while the question stays with its button busy. Tells whether it was done: after
 * a failure the reason is shown and the question is there to try again or to cancel.
 */
export function confirmWhile(question: Question, action: () => Promise<unknown>): Promise<boolean> {
  return new Promise((resolve) => {
    const preConfirm = async () => {
      try {
        await action()
      } catch (error) {
        toastError(error)
        return false
      }
      resolve(true)
      return true
    }
    ask(question, { preConfirm, showLoaderOnConfirm: true }).then(({ isConfirmed }) => resolve(isConfirmed))
  })
}

function ask(question: Question, options?: SweetAlertOptions) {
  const { confirmText = 'Aceptar', cancelText = 'No, cancelar', danger, ...message } = question
  return show({ title: '¿Estás seguro?', icon: 'warning', ...message }, {
    confirmButtonText: asMarkup(confirmText),
    cancelButtonText: asMarkup(cancelText),
    showCancelButton: true,
    reverseButtons: true,
    customClass: { confirmButton: danger ? 'btn btn-danger' : 'btn btn-primary', cancelButton: 'btn btn-secondary' },
    ...options,
  })
}

/** One alert at a time: a new one takes the place of the one on screen. */
async function show({ title, text, icon }: Message, options?: SweetAlertOptions) {
  const { default: Swal } = await import('sweetalert2')
  return Swal.fire({
    titleText: title,
    html: text && asMarkup(text),
    icon,
    confirmButtonText: 'OK',
    customClass: { confirmButton: 'btn btn-primary' },
    buttonsStyling: false,
    heightAuto: false,
    allowOutsideClick: () => !Swal.isLoading(),
    allowEscapeKey: () => !Swal.isLoading(),
    ...options,
  })
}

/** Texts stay what they are, with their line breaks: a name that looks like markup does not become some. */
function asMarkup(text: string): string {
  return new Option(text).innerHTML.replaceAll('\n', '<br>')
}
