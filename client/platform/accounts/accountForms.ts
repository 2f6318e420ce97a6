import { holdsEmail, isPassword, passwordHint, passwordRule } from '@/both/rules'
import { ask } from '../connection/calls'
import { signIn } from './accounts'
import { deviceMark } from './device'

/** The forms for signing in, and for changing or resetting a password. `AccountForm` shows them. */

export interface AccountField {
  /** The key of the field in the `texts` that `send` gets. */
  id: string
  type: 'email' | 'text' | 'password'
  label: string
  placeholder?: string
  hint?: string
  autocomplete: 'username' | 'current-password' | 'new-password'
  rule(text: string): boolean
  /** The message while the text breaks `rule`. */
  problem: string
  /** True if a valid text is marked too, in green. */
  praised?: boolean
}

export interface AccountFormDescription {
  title: string
  button: string
  fields: AccountField[]
  /** The message after success, if the person stays on the page. */
  confirmation?: string
  send(texts: Record<string, string>, mailed: { token: string; email: string }): Promise<unknown>
}

const isFilled = (text: string) => text !== ''

const email: AccountField = {
  id: 'email', type: 'email', label: 'Email', placeholder: 'Email', autocomplete: 'username',
  rule: holdsEmail, problem: 'Email no válido', praised: true,
}
const identity: AccountField = {
  id: 'username_and_email', type: 'text', label: 'Nombre de usuario o email', placeholder: 'Nombre de usuario o email',
  autocomplete: 'username', rule: isFilled, problem: 'Escribe tu email',
}
/** The present password, which may be anything: the password rule is only for new ones. */
const password: AccountField = {
  id: 'password', type: 'password', label: 'Contraseña', placeholder: 'Contraseña',
  autocomplete: 'current-password', rule: isFilled, problem: 'Escribe tu contraseña',
}
const chosenPassword: AccountField = {
  ...password, autocomplete: 'new-password', hint: passwordHint,
  rule: isPassword, problem: passwordRule, praised: true,
}

export const accountForms = {
  signIn: {
    title: '',
    button: 'Iniciar Sesión',
    fields: [identity, password],
    send: (texts) => signIn(texts.username_and_email!, texts.password!),
  },
  changePwd: {
    title: 'Cambiar Contraseña',
    button: 'Confirmar',
    fields: [
      { ...password, id: 'current_password', label: 'Contraseña actual', placeholder: 'Contraseña actual' },
      { ...chosenPassword, label: 'Contraseña nueva', placeholder: 'Contraseña nueva' },
    ],
    confirmation: 'La contraseña ha sido cambiada',
    send: (texts) => ask('changePassword', texts.current_password!, texts.password!),
  },
  resetPwd: {
    title: 'Cambiar Contraseña',
    button: 'Cambiar',
    fields: [chosenPassword],
    confirmation: 'Tu contraseña ha sido cambiada. Ya puedes iniciar sesión con ella.',
    async send(texts, { token, email }) {
      await ask('resetPassword', token, texts.password!, deviceMark())
      // If the link names the email address, the new password is enough to sign in at once.
      if (email) await signIn(email, texts.password!).catch(() => {})
    },
  },
  forgotPwd: {
    title: 'Confirma tu email, te mandaremos un enlace para poder establecer una nueva contraseña',
    button: 'Enviar',
    fields: [email],
    confirmation: 'Te hemos enviado un email. Comprueba tu bandeja de entrada.',
    send: (texts) => ask('sendResetPwdEmail', texts.email!),
  },
} satisfies Record<string, AccountFormDescription>

export type AccountFormState = keyof typeof accountForms
