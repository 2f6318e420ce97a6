import type { Ways } from '../walk/ways'

export default {
  clientEvolution: [
    {},
    { from: ['clientEvolution', (page) => page.getByRole('tab', { name: 'Imágenes del progreso' }).click()] },
  ],
  viewPhotoFull: { from: ['viewPhotos', (page) => page.locator('.photo-click').first().click()] },
} satisfies Ways
