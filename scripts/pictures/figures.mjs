// The figures in the drawings of `sources/`, which name them: `<use href="#lifter" …/>`. Who they are says the style
// around that, with the properties of `faces.mjs`.
import { barbell } from './exercises/tools.mjs'
import { joints } from './people/body.mjs'
import { drawScene, sceneMarkup } from './people/draw.mjs'
import { camera } from './people/space.mjs'
import { tapes } from './people/tapes.mjs'

export const relaxed = { hip: [0, 88.8], feet: [0, 8, 11], reach: [2, -54, 8] }
const onHips = { hold: [3, -37, 15], elbows: [-0.6, 0, 1] }
const proud = { hip: [0, 88.4], lean: -2, nod: -3, feet: [0, 8, 15] }

/** How people stand for the photo that shows what they have reached. */
export const finals = {
  handsOnHips: { ...proud, ...onHips, view: 82 },
  flexing: { ...proud, ...onHips, rightHold: [8, 15, 31], rightElbow: [0, -0.5, 1], view: 92 },
  cheering: { ...proud, hold: [6, 30, 42], elbows: [0, -0.6, 1], view: 88 },
  armsCrossed: { ...proud, hold: [17, -17, -7], elbows: [-0.3, -0.8, 1], view: 76 },
}

/** Whoever is measured holds the arms away from the body. */
const measured = {
  view: 90, above: 9, hip: [0, 88.2], feet: [0, 8, 14], reach: [2, -53.5, 18.5], elbows: [-0.3, 0, 1], weight: -0.4,
  drawnOver: tapes,
}

export const figures = {
  measured,
  measuredWoman: { ...measured, build: { shoulders: 14, chest: 7.6, waist: 4.4, hips: 7.4 } },
  measuredMan: { ...measured, build: { shoulders: 17, chest: 10.5 } },
  runner: {
    view: 14, hip: [0, 93], lean: 17, nod: -12, rightFoot: [-46, 30, 8], rightToes: [0.3, -1, 0], leftFoot: [32, 42, 8],
    leftToes: [1, -0.2, 0], rightHold: [30, -4, 5], rightElbow: [-0.4, -1, 0], leftReach: [-22, -34, 8],
    leftElbow: [-1, 0, 0.2],
  },
  lifter: {
    view: 104, above: 5, hip: [0, 80], feet: [0, 8, 22], toes: [0.7, 0, 0.6], knees: [0.6, 0, 1], reach: [2, 53, 17],
    tools: [barbell({ length: 82, radius: 13 }), barbell({ length: 76, radius: 20 })],
  },
  standing: { ...relaxed, view: 90 },
  profile: { ...relaxed, view: 0 },
  trainer: {
    view: 118, hip: [0, 88], feet: [0, 8, 10], trousers: true, rightReach: [34, 12, 34], rightElbow: [0, -1, 0.4],
    ...onHips,
  },
  before: {
    view: 74, weight: 1.6, trousers: true, hip: [0, 87], lean: -3, curl: 15, nod: -9, feet: [0, 8, 11],
    reach: [5, -54, 7],
  },
}

/** A symbol of 400 × 440, with the feet at the bottom. */
export function drawFigure([name, { view, above = 6, tools = [], drawnOver, ...pose }]) {
  const body = joints(pose)
  if (body.missed.length) console.warn(`${name}: ${body.missed.join(', ')}`)
  const from = camera(view, above)
  const scene = drawScene(body, tools.flatMap((tool) => tool(body)), from)
  return `
    <symbol id="${name}" viewBox="0 0 400 440" overflow="visible">
      <g transform="translate(200 412) scale(2.3)">
        ${sceneMarkup(scene)}${drawnOver?.(body, from) ?? ''}
      </g>
    </symbol>`
}

export const figureShapes = () => `
  <svg class="shapes" xmlns="http://www.w3.org/2000/svg">
    ${Object.entries(figures).map(drawFigure).join('')}
  </svg>`
