import type { Page } from 'playwright-core'
import { press } from '../gestures'

/** Helpers that fill in the sign-up form of clients. */

export const password = 'entrenar'

export async function fillAccount(page: Page, email: string): Promise<void> {
  await page.getByLabel('Nombre').fill('Nora')
  await page.getByLabel('Apellidos').fill('Gil')
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Crea tu contraseña').fill(password)
  await page.getByLabel('Acepto los').check()
  await press(page, 'Continuar')
}

/** Answers all questions from the second step to the last one. */
export async function answer(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Mujer' }).click()
  await page.getByRole('button', { name: 'Ganar músculo' }).click()
  for (const [field, text] of [['birthdate', '1990-05-17'], ['weight', '80,6'], ['height', '175']]) {
    await page.locator(`[name=${field}]`).fill(text!)
    await press(page, 'Continuar')
  }
  for (const [questions, button] of [[[1, 2], 'Continuar'], [[3, 4, 5], 'Continuar'], [[6, 7], '']] as const) {
    for (const question of questions) {
      await page.locator(`[name=parq${question}][value=${question === 4 ? 'si' : 'no'}]`).click()
    }
    if (button) await press(page, button)
  }
}
