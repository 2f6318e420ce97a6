import { memberPassword } from '../../server/support'

/** The actions of a person at a screen, for all engines. Each function waits until it is possible. */
export interface Screen {
  open(path: string): Promise<void>
  /** Both this and `waitFor` take the first visible element that the XPath finds. */
  click(xpath: string): Promise<void>
  waitFor(xpath: string): Promise<void>
  /** Types into the focused element. */
  type(text: string): Promise<void>
  /** Runs the body of a function in the page. */
  run(script: string): Promise<unknown>
}

const named = (elements: string, name: string) => `//${elements}[normalize-space()="${name}" or @aria-label="${name}"]`

export const press = (screen: Screen, name: string) =>
  screen.click(named('*[self::button or self::a or self::label]', name))

export const sees = (screen: Screen, text: string) => screen.waitFor(`//*[text()[contains(., "${text}")]]`)

/** Presses the field, and types key after key. */
export async function enter(screen: Screen, label: string, text: string): Promise<void> {
  await screen.click(`//*[self::input or self::textarea][@aria-label="${label}" or @id=${named('label', label)}/@for]`)
  await screen.type(text)
}

/** Signs in as a member that the test has created. */
export async function signIn(screen: Screen, { email }: { email: string }): Promise<void> {
  await screen.open('/login')
  await enter(screen, 'Nombre de usuario o email', email)
  await enter(screen, 'Contraseña', memberPassword)
  await press(screen, 'Iniciar Sesión')
}
