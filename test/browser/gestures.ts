import type { Locator, Page } from 'playwright-core'

/** What people do and see on any screen, by the words that stand on it. */

export const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true })

export const press = (within: Page | Locator, name: string | RegExp) => button(within, name).click()

export const follow = (page: Page, name: string) => page.getByRole('link', { name, exact: true }).click()

export const sees = (page: Page, text: string) => page.getByText(text).first().waitFor()

export const path = (page: Page) => new URL(page.url()).pathname

export const mayReload = (page: Page) =>
  page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true })))
