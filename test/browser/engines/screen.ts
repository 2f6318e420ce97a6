import { memberPassword } from '../../server/support'

/** What a person does at a screen, in words that every engine can be told. Each waits until it can be done. */
export interface Screen {
  open(path: string): Promise<void>
  /** Both take the first that is seen of what the XPath finds. */
  click(xpath: string): Promise<void>
  waitFor(xpath: string): Promise<void>
  /** Goes to whatever has the focus. */
  type(text: string): Promise<void>
  /** Runs the body of a function in the page. */
  run(script: string): Promise<unknown>
}

const named = (elements: string, name: string) => `//${elements}[normalize-space()="${name}" or @aria-label="${name}"]`

export const press = (screen: Screen, name: string) =>
  screen.click(named('*[self::button or self::a or self::label]', name))

export const sees = (screen: Screen, text: string) => screen.waitFor(`//*[text()[contains(., "${text}")]]`)

/** A press into the field, and key after key. */
export async function enter(screen: Screen, label: string, text: string): Promise<void> {
  await screen.click(`//*[self::input or self::textarea][@aria-label="${label}" or @id=${named('label', label)}/@for]`)
  await screen.type(text)
}

/** As a member whom the test has made. */
export async function signIn(screen: Screen, { email }: { email: string }): Promise<void> {
  await screen.open('/login')
  await enter(screen, 'Nombre de usuario o email', email)
  await enter(screen, 'Contraseña', memberPassword)
  await press(screen, 'Iniciar Sesión')
}
