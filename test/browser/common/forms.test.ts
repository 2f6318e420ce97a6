import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { tapQuickly } from '../gestures'
import { openPage } from '../support'

/** Returns the focused control as a screen reader describes it. */
const focused = (page: Page) =>
  page.locator(':focus').evaluate((control: HTMLInputElement) => ({
    label: control.labels?.[0]?.textContent?.trim(),
    invalid: control.ariaInvalid,
    told: document.getElementById(control.getAttribute('aria-describedby') ?? '')?.textContent?.trim(),
  }))

it('A refused form moves the focus from mistake to mistake, and accepts a decimal comma', async () => {
  const page = await openPage({ path: '/styleResources' })
  const form = page.locator('#sampleForm')
  const refusedAt = async (label: string, told: string) => {
    await form.getByRole('button', { name: 'Guardar' }).click()
    await expect.poll(() => focused(page)).toEqual({ label, invalid: 'true', told })
  }
  await form.getByLabel('Precio').clear()
  await form.getByLabel('Precio').pressSequentially('12,05')
  await form.getByLabel('Semanas').fill('ocho')
  await form.getByLabel('Comienzo').pressSequentially('03')
  expect(await form.locator('.field-mistake').count()).toBe(0)

  await refusedAt('Nombre', 'Escribe un nombre')
  await form.getByLabel('Nombre').fill('Fuerza')
  // A text that is not a number is a mistake, although the field may stay empty.
  await refusedAt('Semanas', 'Escribe un número')
  await form.getByLabel('Semanas').clear()
  await form.getByLabel('Nivel').selectOption('Inicial')
  await refusedAt('Comienzo', 'Esta fecha está incompleta o no existe')
  await form.getByLabel('Comienzo').fill('2026-03-03')
  await form.getByLabel('Anual').check()
  await refusedAt('Acepto las condiciones', 'Marca esta casilla para continuar')
  await form.getByLabel('Acepto').check()
  await form.getByRole('button', { name: 'Guardar' }).dblclick({ delay: 50 })
  await page.getByText('Fuerza: 12,05 €').first().waitFor()
  expect(await page.getByText('Fuerza: 12,05 €').count()).toBe(1)
})

it.each([['click', 1280], ['tap', 390]] as const)(
  'Typing after a %s on a field replaces its number, and after a second one adds to it',
  async (press, width) => {
    const page = await openPage({ path: '/styleResources', width })
    const weeks = page.locator('#sampleForm').getByLabel('Semanas')
    await weeks.fill('1')
    await page.locator('#sampleForm').getByLabel('Nombre').focus()
    await weeks[press]()
    await page.keyboard.type('4')
    expect(await weeks.inputValue()).toBe('4')
    await weeks[press]()
    await page.keyboard.type('2')
    expect(await weeks.inputValue()).toBe('42')
  },
)

it('A tag that is completed by a press on the button does not move the button away', async () => {
  const page = await openPage({ path: '/styleResources' })
  const form = page.locator('#sampleForm')
  // The browser's scroll anchoring would hide such a move.
  await form.evaluate((element) => element.ownerDocument.body.style.setProperty('overflow-anchor', 'none'))
  const tag = 'Vuelve de una lesión de rodilla y solo puede entrenar por las tardes'
  await form.getByRole('combobox', { name: 'Etiquetas' }).fill(tag)
  await form.getByRole('button', { name: 'Guardar' }).click({ delay: 50 })
  await form.getByText('Escribe un nombre').waitFor()
  await form.getByRole('button', { name: `Quitar ${tag}` }).waitFor()
})

it('A form that is submitted twice at once makes one call, and keeps its texts when it is refused', async () => {
  const page = await openPage({ path: '/login' })
  const logins: string[] = []
  page.on('websocket', (line) =>
    line.on('framesent', ({ payload }) => payload.includes('"login"') && logins.push(String(payload))))
  await page.reload()
  await page.getByLabel('Nombre de usuario o email').fill('nadie@example.com')
  await page.getByLabel('Contraseña', { exact: true }).fill('equivocada')
  await page.locator('form').evaluate((form: HTMLFormElement) => [form.requestSubmit(), form.requestSubmit()])
  await page.getByRole('alert').getByText('Email o contraseña incorrectos').waitFor()
  expect(logins).toHaveLength(1)
  expect(await page.getByLabel('Contraseña', { exact: true }).inputValue()).toBe('equivocada')
})

it('A double press removes one tag, and not also the one that moves into its place', async () => {
  const page = await openPage({ path: '/styleResources' })
  const box = page.locator('#sampleForm .tag-input')
  await box.getByRole('combobox').fill('Fuerte,')
  await box.getByLabel('Quitar Fuerza').dblclick({ delay: 50 })
  expect(await box.locator('.badge').allInnerTexts()).toEqual(['Fuerte'])
})

it.each([2, 3])('%i quick taps remove only one tag, although phones report each as a first one', async (times) => {
  const page = await openPage({ path: '/styleResources' })
  const box = page.locator('#sampleForm .tag-input')
  await box.getByRole('combobox').fill('Fuerte,Fuerzo,')
  await tapQuickly(box.getByLabel('Quitar Fuerza'), times)
  await expect.poll(() => box.locator('.badge').allInnerTexts()).toEqual(['Fuerte', 'Fuerzo'])
})

it('Each of several quick taps on a box counts', async () => {
  const page = await openPage({ path: '/styleResources' })
  await page.getByText('Jueves').tap()
  await tapQuickly(page.getByText('Jueves'))
  expect(await page.getByLabel('Jueves').isChecked()).toBe(true)
})

it('The second press of a double click selects no text that has appeared under the pointer', async () => {
  const page = await openPage({ path: '/styleResources', width: 1280 })
  await page.getByText('Jueves').waitFor()
  await page.evaluate(() => {
    const button = document.createElement('button')
    button.textContent = 'Cerrar este aviso'
    button.addEventListener('click', () => button.replaceWith('Lo que había debajo'))
    document.body.prepend(button)
  })
  await page.getByText('Cerrar este aviso').dblclick()
  await page.getByText('Lo que había debajo').waitFor()
  expect(await page.evaluate(() => String(getSelection()))).toBe('')
})
