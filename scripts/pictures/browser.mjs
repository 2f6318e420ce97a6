// Pictures are taken by the Chromium that the tests use.
import { bundle } from '../bundle.mjs'

export async function launchBrowser() {
  await bundle(['test/programs.ts'], 'build/pictures')
  const { findChromium } = await import('../../build/pictures/programs.js')
  const { chromium } = await import('playwright-core')
  // Photographs are computed, also where there is no graphics card.
  const args = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist']
  return chromium.launch({ executablePath: findChromium(), args })
}

/** A picture's address as the bytes of a file, in a size. */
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
