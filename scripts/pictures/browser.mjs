// Opens the Chromium that the tests use, to render pictures.
import { bundle } from '../bundle.mjs'

export async function launchBrowser() {
  await bundle(['test/programs.ts'], 'build/pictures')
  const { findChromium } = await import('../../build/pictures/programs.js')
  const { chromium } = await import('playwright-core')
  // The photos are rendered in software, since there may be no graphics card.
  const args = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist']
  return chromium.launch({ executablePath: findChromium(), args })
}

/** Converts an image, given by its address, to a WebP file of this size. */
export async function asWebp(page, address, size, quality) {
  const coded = await page.evaluate(async ([address, [width, height], quality]) => {
    const image = new Image()
    image.src = address
    await image.decode()
    const canvas = new OffscreenCanvas(width, height)
    const context = canvas.getContext('2d')
    context.imageSmoothingQuality = 'high'
    context.drawImage(image, 0, 0, width, height)
    const blob = await canvas.convertToBlob({ type: 'image/webp', quality })
    return btoa(String.fromCharCode(...new Uint8Array(await blob.arrayBuffer())))
  }, [address, size, quality])
  return Buffer.from(coded, 'base64')
}
