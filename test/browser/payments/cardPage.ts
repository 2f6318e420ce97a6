import type { Page } from 'playwright-core'

export async function typeCard(page: Page, number: string): Promise<void> {
  await page.getByLabel('Nombre de la tarjeta').fill('Nora Gil')
  await page.getByLabel('Número de tarjeta').fill(number)
  await page.getByLabel('Caducidad').fill('1299')
  await page.getByLabel('CVC').fill('123')
}

export async function payWith(page: Page, number: string): Promise<void> {
  await typeCard(page, number)
  await page.getByRole('button', { name: 'Suscribirse' }).click()
}

export async function applyCode(page: Page, code: string): Promise<void> {
  await page.getByText('¿Tienes un código promocional?').click()
  await page.getByLabel('Código promocional').fill(code)
  await page.getByRole('button', { name: 'Aplicar' }).click()
}
