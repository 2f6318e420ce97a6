// Draws the two pictures of each exercise of the catalogue, and of those that the demonstration's studio has written:
// node scripts/pictures/exercises.mjs [part of a name]
// `build/exercises-1.png` and those after it show them side by side, to be looked through: a wrong posture teaches a
// wrong lift.
import { writeFile } from 'node:fs/promises'
import { bundle } from '../bundle.mjs'
import { launchBrowser } from './browser.mjs'
import { drawExercise } from './exercises/draw.mjs'
import { glutes, legs } from './exercises/lowerBody.mjs'
import { studio } from './exercises/studio.mjs'
import { arms, back, chest, shoulders } from './exercises/upperBody.mjs'
import { cardio, core, mobility } from './exercises/wholeBody.mjs'

const grounds = [
  [legs, '#dff0e8'], [glutes, '#fbe1e6'], [chest, '#dcebfa'], [back, '#e4e2fa'], [shoulders, '#dcecf4'],
  [arms, '#fdeccf'], [core, '#fdf3cf'], [cardio, '#ffe4d6'], [mobility, '#dff0e8'],
  [studio, '#e4e2fa'],
]
const drawn = Object.fromEntries(grounds.flatMap(([movements, ground]) =>
  Object.entries(movements).map(([name, movement], at) => [name, { ...movement, ground, person: at % 3 }])))

await bundle(['server/training/catalogue/index.ts'], 'build/pictures')
const { catalogue } = await import('../../build/pictures/index.js')
const lacking = catalogue.filter(({ name }) => !drawn[name])
if (lacking.length) throw new Error(`Not drawn: ${lacking.map(({ name }) => name).join(', ')}`)

const filesOf = (folder, ids) => ids.map((id) => new URL(`../../${folder}/${id}.webp`, import.meta.url))
const exercises = [
  ...catalogue.map(({ name, images }) => ({ name, files: filesOf('public/img/exercises', images) })),
  ...Object.keys(studio).map((name) =>
    ({ name, files: filesOf('server/demo/pictures/exercises', [`${name}-start`, `${name}-end`]) })),
]

const browser = await launchBrowser()
try {
  const page = await browser.newPage({ viewport: { width: 1560, height: 900 } })
  const sheet = []
  for (const { name, files } of exercises.filter((exercise) => exercise.name.includes(process.argv[2] ?? ''))) {
    const { pictures, missed } = drawExercise(drawn[name])
    if (missed.length) console.warn(`${name}: ${missed.join(', ')}`)
    for (const [at, picture] of pictures.entries()) {
      const bytes = Buffer.from(await page.evaluate(asWebp, picture), 'base64')
      await writeFile(files[at], bytes)
      sheet.push(`<figure>${picture}${name}</figure>`)
    }
  }
  for (let at = 0; at < sheet.length; at += 20) {
    await page.setContent(`
      <style>
        body { display: grid; font: 13px sans-serif; gap: 4px; grid-template-columns: repeat(4, 1fr); margin: 4px }
        figure { margin: 0 }
      </style>
      ${sheet.slice(at, at + 20).join('')}`)
    await page.screenshot({ path: `build/exercises-${at / 20 + 1}.png`, fullPage: true })
  }
} finally {
  await browser.close()
}

/** Sharp on a phone, and some 7 kB. */
async function asWebp(drawing) {
  const [width, height] = [960, 540]
  const image = new Image()
  const sized = drawing.replace('<svg', `<svg width="${width}" height="${height}"`)
  image.src = `data:image/svg+xml,${encodeURIComponent(sized)}`
  await image.decode()
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d').drawImage(image, 0, 0)
  const blob = await canvas.convertToBlob({ type: 'image/webp', quality: 0.8 })
  return btoa(String.fromCharCode(...new Uint8Array(await blob.arrayBuffer())))
}
