// Renders Korvana's pictures from their drawings: node scripts/pictures/render.mjs [part of a name]
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { asWebp, launchBrowser } from './browser.mjs'
import { encodeGif } from './gif.mjs'
import { photograph } from './photos/photograph.mjs'
import { pictures } from './pictures.mjs'

const root = new URL('../../', import.meta.url)
const read = (path) => readFile(new URL(path, root))

const typefaceFile = 'node_modules/@fontsource-variable/figtree/files/figtree-latin-wght-normal.woff2'
const typeface = (await read(typefaceFile)).toString('base64')
const shapes = await read('scripts/pictures/sources/shapes.svg')
const wanted = process.argv[2] ?? ''

const browser = await launchBrowser()
const page = await browser.newPage()
try {
  for (const picture of pictures.filter((each) => each.file.includes(wanted))) {
    const { folder = 'public' } = picture
    const file = fileURLToPath(new URL(`${folder}/${picture.file}`, root))
    const bytes = await draw(picture)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, bytes)
    console.log(`${picture.file}  ${(bytes.length / 1024).toFixed(1)} kB`)
  }
} finally {
  await browser.close()
}

/** Shows a drawing alone on a page of its size, and takes a picture of it. */
async function draw(picture) {
  const { file, drawing, width, height, quality = 82, frames, colours = {}, photos } = picture
  let source = String(await read(`scripts/pictures/sources/${drawing}.svg`))
  for (const [name, scene] of Object.entries(photos ?? {})) {
    source = source.replace(`{${name}}`, await photograph(page, scene))
  }
  const style = Object.entries(colours).map(([name, colour]) => `--${name}: ${colour}`).join('; ')
  await page.setViewportSize({ width, height })
  await page.setContent(`
    <style>
      @font-face { font-family: Figtree; font-weight: 300 900; src: url(data:font/woff2;base64,${typeface}) }
      body { margin: 0 }
      svg { display: block; font-family: Figtree; height: 100vh; width: 100vw }
      svg.shapes { height: 0; position: absolute; width: 0 }
    </style>
    ${shapes}
    <div style="${style}">${source}</div>`)
  await page.evaluate(() => document.fonts.ready)

  if (file.endsWith('.gif')) return encodeGif(await film(frames, width, height), width, height, 1000 / frames.perSecond)
  if (file.endsWith('.png')) return page.screenshot({ omitBackground: true })
  if (file.endsWith('.webp')) {
    const shot = await page.screenshot({ omitBackground: true })
    return asWebp(page, `data:image/png;base64,${shot.toString('base64')}`, [width, height], quality / 100)
  }
  return page.screenshot({ type: 'jpeg', quality })
}

/** Stops the drawing's CSS animations at even steps and reads the pixels of each. */
async function film({ count, perSecond }, width, height) {
  const pixels = []
  for (let frame = 0; frame < count; frame++) {
    await page.evaluate((time) => {
      for (const animation of document.getAnimations()) {
        animation.pause()
        animation.currentTime = time
      }
    }, frame * 1000 / perSecond)
    const shot = (await page.screenshot()).toString('base64')
    const data = await page.evaluate(async ([shot, width, height]) => {
      const image = new Image()
      image.src = `data:image/png;base64,${shot}`
      await image.decode()
      const context = new OffscreenCanvas(width, height).getContext('2d')
      context.drawImage(image, 0, 0)
      return [...context.getImageData(0, 0, width, height).data]
    }, [shot, width, height])
    pixels.push(data)
  }
  return pixels
}
