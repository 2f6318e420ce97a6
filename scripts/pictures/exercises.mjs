// Draws the two pictures of each exercise, those of the catalogue and those of the demonstration's studio:
// node scripts/pictures/exercises.mjs ['part of a name|of another']
// The files `build/exercises-1.png` and so on show them side by side. Look through them: a wrong posture teaches a
// wrong lift.
import { writeFile } from 'node:fs/promises'
import { bundle } from '../bundle.mjs'
import { asWebp, launchBrowser } from './browser.mjs'
import { drawExercise } from './exercises/draw.mjs'
import { glutes, legs } from './exercises/lowerBody.mjs'
import { studio } from './exercises/studio.mjs'
import { arms, back, chest, shoulders } from './exercises/upperBody.mjs'
import { cardio, core, mobility } from './exercises/wholeBody.mjs'
import { photograph } from './photos/photograph.mjs'

const grounds = [
  [legs, '#c4dfd6'], [glutes, '#f5d0d7'], [chest, '#c3daf1'], [back, '#d3d0f2'], [shoulders, '#c0dfe8'],
  [arms, '#f7dcb2'], [core, '#f4e4b0'], [cardio, '#fad0bc'], [mobility, '#cfe2cd'],
  [studio, '#d3d0f2'],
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

const wanted = exercises.filter(({ name }) => name.match(process.argv[2] ?? ''))
const sheet = wanted.map(() => '')
const browsers = []
while (browsers.length < Math.min(6, wanted.length)) browsers.push(await launchBrowser())
try {
  // Each page takes the next exercise as soon as it is free.
  const waiting = [...wanted.entries()]
  const viewport = { width: 1560, height: 900 }
  const pages = await Promise.all(browsers.map((browser) => browser.newPage({ viewport })))
  await Promise.all(pages.map(async (page) => {
    while (waiting.length) {
      const [at, exercise] = waiting.shift()
      sheet[at] = await take(page, exercise)
    }
  }))
  for (let at = 0; at < sheet.length; at += 10) {
    await pages[0].setContent(`
      <style>
        body { display: grid; font: 13px sans-serif; gap: 4px; grid-template-columns: repeat(4, 1fr); margin: 4px }
        figure { margin: 0 }
        img { display: block; width: 100% }
      </style>
      ${sheet.slice(at, at + 10).join('')}`)
    await pages[0].screenshot({ path: `build/exercises-${at / 10 + 1}.png`, fullPage: true })
  }
} finally {
  await Promise.all(browsers.map((browser) => browser.close()))
}

/** Writes both pictures of an exercise, and returns them as HTML for the overview. */
async function take(page, { name, files }) {
  const { pictures, missed } = drawExercise(drawn[name])
  if (missed.length) console.warn(`${name}: ${missed.join(', ')}`)
  const figures = []
  for (const [at, picture] of pictures.entries()) {
    // Sharp on a phone, and some 12 kB
    const webp = await asWebp(page, await photograph(page, picture), [960, 540], 0.88)
    await writeFile(files[at], webp)
    figures.push(`<figure><img src="data:image/webp;base64,${webp.toString('base64')}">${name}</figure>`)
  }
  return figures.join('')
}
