import type { Ways } from '../walk/ways'

export default {
  landingCustom: [
    {},
    {
      from: ['landingCustom', async (page) => {
        await page.getByRole('button', { name: 'Copiar URL' }).click()
        await page.getByRole('alertdialog').waitFor()
      }],
    },
  ],
} satisfies Ways
